/*
 * Checks the forecast of an owner's income and tax: an unfinished year is first completed, by its
 * months or by the pattern of the year before, then changed by the growth in percent and taxed
 * both linearly and by the scale.
 */
#include "tax/pitforecast.h"

#include <gtest/gtest.h>

TEST(PitForecast, CompletesAnUnfinishedYear)
{
    struct Case {
        bool seasonal;
        Currency last, before, wholeBefore, whole;
        bool projected, loss;
    };
    // Six months of 60000 make 120000. A seasonal business is scaled by the year before instead:
    // 60000 * 100000 / 40000 = 150000. A loss isn't stretched over the year, and a seasonal one
    // becomes 0 and is flagged.
    for (const Case &c : {Case{false, 60000, 0, 0, 120000, true, false},
                          {true, 60000, 40000, 100000, 150000, true, false},
                          {true, 60000, 40000, 0, 60000, true, false}, // nothing to compare with
                          {false, -500, 0, 0, -500, true, false},
                          {true, -500, 40000, 100000, 0, true, true}}) {
        const OwnerForecast f =
            forecastOf({.last = c.last, .months = 6, .before = c.before, .wholeBefore = c.wholeBefore},
                       {.growth = 10, .seasonal = c.seasonal});
        EXPECT_EQ(f.last, c.whole);
        EXPECT_EQ(f.income, c.whole.share(110, 100));
        EXPECT_EQ(f.projected, c.projected);
        EXPECT_EQ(f.lossInLast, c.loss);
    }
}

TEST(PitForecast, TaxesInBothWays)
{
    const TaxScale scale = {.prog1 = 85528, .procent1 = 18, .procent2 = 32, .Kwota_ulgi_roczna = 556.02_zl};
    const OwnerForecast f = forecastOf({.baseLinear = true, .base = 10000, .last = 100000, .allowance = true},
                                       {.baseScale = scale, .lastScale = scale, .forecastScale = scale, .growth = -10});
    EXPECT_EQ(f.baseTax, 1900);
    EXPECT_EQ(f.lastTax, 19470.06_zl);
    EXPECT_EQ(f.linearTax, 17100);
    // 90000 after the fall of 10 % gives 15395.04 + 1431.04 - 556.02 = 16270.06.
    EXPECT_EQ(f.scaleTax, 16270.06_zl);
    // Advances are reckoned from the base year: 18 % of 10000 less the allowance, or 19 % of it. A
    // negative base gives 0.
    EXPECT_EQ(f.scaleAdvances, 1243.98_zl);
    EXPECT_EQ(f.linearAdvances, 1900);
    EXPECT_EQ(forecastOf({.base = -5}, {}).linearAdvances, 0);
}
