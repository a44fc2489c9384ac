#include "base/clock.h"
#include "base/dates.h"
#include "base/errors.h"
#include <gtest/gtest.h>

TEST(Dates, EasterOfEveryCentury)
{
    for (const QDate date : {QDate(1961, 4, 2), QDate(2004, 4, 11), QDate(2011, 4, 24), QDate(2020, 4, 12),
                             QDate(2024, 3, 31), QDate(2038, 4, 25), QDate(2285, 3, 22)})
        EXPECT_EQ(easterSunday(date.year()), date);
}

TEST(Dates, QuartersOfDeclarations)
{
    const auto ends = [](int year) {
        QString text;
        for (int month = 1; month <= 12; ++month)
            if (IsQuarterEndMonth(year, month))
                text += QString("%1 %2 ").arg(month).arg(QuarterRoman(year, month));
        return text;
    };
    EXPECT_EQ(ends(2014), "3 I 6 II 9 III 12 IV ");
    EXPECT_EQ(ends(2004), "4 I 6 II 9 III 12 IV ");
    EXPECT_EQ(QuarterRoman(2004, 5), "II");
    EXPECT_EQ(QuarterRoman(2014, 0), "Brak");
}

TEST(Dates, WorkingDays)
{
    struct Case {
        QDate date;
        bool works;
    };
    for (auto [date, works] : {Case{QDate(2010, 1, 6), true},
                               {QDate(2011, 1, 6), false},
                               {QDate(2010, 4, 5), false},
                               {QDate(2010, 6, 3), false},
                               {QDate(2010, 6, 4), true},
                               {QDate(2010, 6, 5), false},
                               {QDate(2024, 4, 1), false},
                               {QDate(2024, 5, 30), false},
                               {QDate(2024, 12, 24), true},
                               {QDate(2025, 12, 24), false}})
        EXPECT_EQ(IsWorkingDay(date), works) << date.toString(Qt::ISODate).toStdString();
}

TEST(Dates, DueDatesMoveToAWorkingDay)
{
    EXPECT_EQ(ShiftToWorkingDay(Shift::Forward, false, QDate(2011, 12, 24)), QDate(2011, 12, 27));
    EXPECT_EQ(ShiftToWorkingDay(Shift::Back, false, QDate(2011, 5, 1)), QDate(2011, 4, 29));
    EXPECT_EQ(ShiftToWorkingDay(Shift::Forward, false, QDate(2010, 1, 6)), QDate(2010, 1, 7));
    EXPECT_EQ(ShiftToWorkingDay(Shift::Forward, true, QDate(2024, 6, 8)), QDate(2024, 6, 8));
    EXPECT_EQ(ShiftToWorkingDay(Shift::Forward, false, QDate(2025, 4, 20)), QDate(2025, 4, 22)); // Easter
}

TEST(Dates, Periods)
{
    Clock::set(QDateTime(QDate(2024, 5, 10), QTime(12, 0)));
    const QDate today = Clock::today();
    EXPECT_EQ(PeriodToDates(2024, 2, {}, {}, today), (DatePeriod{2024, QDate(2024, 2, 1), QDate(2024, 2, 29)}));
    EXPECT_EQ(PeriodToDates(1800, WholeYear, {}, {}, today),
              (DatePeriod{2024, QDate(2024, 1, 1), QDate(2024, 12, 31)}));
    EXPECT_EQ(PeriodToDates(2023, FromTo, QDate(2024, 2, 29), QDate(2024, 4, 20), today),
              (DatePeriod{2023, QDate(2023, 2, 28), QDate(2023, 4, 20)}));
    EXPECT_EQ(PeriodToDates(2023, FromTo, {}, {}, today), (DatePeriod{2023, QDate(2023, 1, 1), QDate(2023, 12, 31)}));
    EXPECT_EQ(PeriodToDates(2023, Everything, today, today, today), DatePeriod());
    Clock::set({});
    EXPECT_TRUE(DateInPeriod(QDate(2050, 1, 1), QDate(2000, 1, 1), {}));
}

TEST(Dates, MonthsAndTexts)
{
    EXPECT_EQ(DaysInMonth(2000, 2), 29);
    EXPECT_EQ(DaysInMonth(1900, 2), 28);
    EXPECT_EQ(DaysInMonth(2024, 13), 0);
    EXPECT_EQ(SameDayNextMonth(QDate(2024, 1, 31)), QDate(2024, 2, 29));
    EXPECT_EQ(QuarterStartIf(true, QDate(2024, 11, 5)), QDate(2024, 10, 1));
    EXPECT_EQ(QuarterLastMonth(11), 12);
    EXPECT_EQ(MonthName(10, MonthCase::Genitive) + MonthName(13) + MonthRoman(9) + MonthRoman(0), "październikaIX");
    EXPECT_EQ(CompactDateToShort("20241231"), "31-12-24");
    EXPECT_EQ(StrToDateDMY(dateToDMY(QDate(2024, 3, 4))), QDate(2024, 3, 4));
    EXPECT_THROW(StrToDateDMY("30-02-2024"), Error);
}
