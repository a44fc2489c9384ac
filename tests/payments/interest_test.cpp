#include "payments/interest.h"
#include "support/day.h"
#include <gtest/gtest.h>

static Currency interest(std::vector<InterestRate> rates, const char *due, const char *paid,
                         FreeDays freeDays = FreeDays::None)
{
    return CalcLateInterest({rates, freeDays}, 1000, day(due), day(paid));
}

TEST(LateInterest, CountsTheDaysOfTheDelay)
{
    const std::vector<InterestRate> rates{{day("1.1.2005"), {}, 13}};
    EXPECT_EQ(interest(rates, "1.3.2013", "1.3.2014"), 130);
    EXPECT_EQ(interest(rates, "1.3.2013", "2.3.2013"), 0.36_zl);
    EXPECT_EQ(interest(rates, "1.3.2013", "1.3.2013"), 0);
    EXPECT_EQ(interest(rates, "1.3.2013", "1.2.2013"), 0);
    EXPECT_EQ(interest(rates, "", "1.2.2013"), 0);
    EXPECT_EQ(interest({}, "1.3.2013", "1.3.2014"), 0);
}

TEST(LateInterest, FollowsTheRates)
{
    const InterestRate old{day("15.12.2008"), day("30.11.2014"), 13}, next{day("1.12.2014"), {}, 8};
    EXPECT_EQ(interest({old, next}, "25.11.2014", "5.12.2014"), 2.88_zl);
    // 5 days at 13 % (1.78), a gap without a rate, 5 days at 8 % (1.10)
    const InterestRate later{day("11.12.2014"), {}, 8};
    EXPECT_EQ(interest({old, later}, "25.11.2014", "15.12.2014"), 2.88_zl);
    // Neighbours of one rate are one stretch: 30 days bear 10.68, ten times 3 days would bear 10.70.
    std::vector<InterestRate> pieces;
    for (int i = 0; i < 10; ++i)
        pieces.push_back({day("1.6.2013").addDays(3 * i), day("3.6.2013").addDays(3 * i), 13});
    EXPECT_EQ(interest(pieces, "31.5.2013", "30.6.2013"), 10.68_zl);
    // Where two overlap, the later one in the table holds, also when it begins in the middle.
    const InterestRate all{day("1.1.2014"), {}, 10}, within{day("5.5.2014"), day("6.5.2014"), 100};
    EXPECT_EQ(interest({all, within}, "30.4.2014", "10.5.2014"), 1.10_zl + 5.48_zl + 1.10_zl);
    EXPECT_EQ(interest({within, all}, "30.4.2014", "10.5.2014"), 2.74_zl);
}

TEST(LateInterest, DueDatesWaitForAWorkingDay)
{
    using enum FreeDays;
    struct Case {
        const char *due, *paid;
        FreeDays freeDays;
        int days;
    };
    for (const auto &[due, paid, freeDays, days] :
         std::initializer_list<Case>{{"7.6.2013", "10.6.2013", None, 3},
                                     {"7.6.2013", "10.6.2013", Weekends, 3}, // a Friday
                                     {"8.6.2013", "10.6.2013", None, 2},
                                     {"8.6.2013", "10.6.2013", Sundays, 2},
                                     {"8.6.2013", "10.6.2013", Weekends, 0},
                                     {"9.6.2013", "10.6.2013", None, 1},
                                     {"9.6.2013", "10.6.2013", Sundays, 0},
                                     {"3.5.2013", "6.5.2013", Weekends, 0},
                                     {"3.5.2013", "6.5.2013", Sundays, 2}, // a holiday on a Friday
                                     {"9.6.2013", "8.6.2013", Sundays, 0},
                                     {"9.6.2013", "", None, 0}})
        EXPECT_EQ(DaysLate(day(due), day(paid), freeDays), days) << due << " to " << paid;
    const std::vector<InterestRate> rates{{day("1.1.2005"), {}, 13}};
    EXPECT_EQ(interest(rates, "9.6.2013", "11.6.2013", Sundays), 0.36_zl);
}
