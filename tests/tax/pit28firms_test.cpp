/*
 * Checks how the periods of a partnership are added up for the PIT-28/B figures, by rate and by
 * kind of revenue, and how one share is found for a year in which the share may have changed.
 */
#include "tax/pit28firms.h"
#include <gtest/gtest.h>

namespace {

Pit28Period period(Currency share, Currency revenue, Currency own)
{
    return {.share = share, .recorded = {revenue}, .ownRecorded = {own}};
}

} // namespace

TEST(Pit28bFigures, FindTheShareOfAWholeYear)
{
    // Equal shares are shown with two decimals, even without revenue. Different ones are replaced
    // by own revenue over the whole, with six decimals: 333.33 of 1000 is 33.333000. With no
    // revenue to divide by the result is 0.00, and with no periods an empty text.
    const std::initializer_list<std::pair<std::vector<Pit28Period>, const char *>> cases = {
        {{}, ""},
        {{period(50, 100, 50), period(50, 0, 0)}, "50.00"},
        {{period(33.3333_zl, 100, 33.33_zl), period(33.3334_zl, 100, 33.33_zl)}, "33.33"}, // the same but for rounding
        {{period(50, 400, 200), period(25, 600, 133.33_zl)}, "33.333000"},
        {{period(50, 0, 0), period(25, 0, 0)}, "0.00"},
    };
    for (const auto &[periods, share] : cases)
        EXPECT_EQ(GetPit28BData({.periods = periods}).share, share);
}

TEST(Pit28bFigures, AddUpByRate)
{
    const Pit28Period quarter = {.share = 50,
                                 .recorded = {10, 20},
                                 .article17 = {0, 0, 0, 0, 0, 7},
                                 .ownRecorded = {5, 10},
                                 .ownArticle17 = {0, 0, 0, 0, 0, 3.5_zl}};
    Pit28bFigures f = GetPit28BData({.periods = {quarter, quarter}});
    // Two quarters of 10 + 20 + 7, of which half is the owner's.
    EXPECT_EQ(f.revenue, 74);
    EXPECT_EQ(f.ownRevenue, 37);
    EXPECT_EQ(f.recorded, (ByRate{20, 40}));
    // Adding figures to themselves doubles the amounts, 7 to 14 here, but leaves the share as it
    // was.
    f += f;
    EXPECT_EQ(f.ownArticle17, (ByRate{0, 0, 0, 0, 0, 14}));
    EXPECT_EQ(f.share, "50.00");
}
