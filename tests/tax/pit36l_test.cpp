/*
 * Checks the closing figures of the yearly PIT-36L: tax against advances, income with its
 * additions, and which advances are listed. Each test fills just the fields it needs and leaves
 * the others at zero.
 */
#include "tax/pit36l.h"
#include <gtest/gtest.h>

TEST(Pit36l, ComparesTheTaxWithTheAdvances)
{
    struct Case {
        Currency taxLeft, due, paid, taxDue, above, below, toPay, overpaid;
    };
    // The tax of 100.50 rounds to 101. Against the unrounded 90.25 due it is 10.75 above, but
    // against the paid 90.50, rounded to 91, only 10 is left to pay.
    for (const Case &c : {Case{100.5_zl, 90.25_zl, 90.5_zl, 101, 10.75_zl, 0, 10,
                               0}, // the paid advances are rounded, the due ones are not
                          {100.49_zl, 120, 100, 100, 0, 20, 0, 0},
                          {50, 50, 80, 50, 0, 0, 0, 30}}) {
        const Pit36lFigures f = pit36lFigures({.taxLeft = c.taxLeft, .advancesDue = c.due, .advancesPaid = c.paid});
        EXPECT_EQ(f.taxDue, c.taxDue);
        EXPECT_EQ(f.taxAboveAdvances, c.above);
        EXPECT_EQ(f.advancesAboveTax, c.below);
        EXPECT_EQ(f.toPay, c.toPay);
        EXPECT_EQ(f.overpaid, c.overpaid);
    }
}

TEST(Pit36l, TakesTheTaxFromTheBaseWhenAdvancesAreSimplified)
{
    Pit36lYear year = {.incomeLeft = -100, .additions = 30, .base = 1000, .tax = 12, .foreignTax = 40};
    EXPECT_EQ(pit36lFigures(year).taxableIncome, -70);
    EXPECT_EQ(pit36lFigures(year).computedTax, 52);
    EXPECT_EQ(pit36lFigures(year).tax, 12);
    year.simplifiedAdvances = true;
    // Simplified advances make the entered tax of 12 useless, so it is 19 % of the base, 190.
    // Foreign tax of 40 lowers it to 150, and one of 200 stops at 0.
    EXPECT_EQ(pit36lFigures(year).computedTax, 190);
    EXPECT_EQ(pit36lFigures(year).tax, 150);
    year.foreignTax = 200;
    EXPECT_EQ(pit36lFigures(year).tax, 0);
}

TEST(Pit36l, ListsTheAdvancesOfTheYear)
{
    EXPECT_EQ(listedAdvance(1, {.advance = 0}), Currency());
    // An empty result means no entry, which differs from an entry of zero. A quarterly payer's
    // zero is left out in month 1 but listed in month 3.
    EXPECT_EQ(listedAdvance(1, {.advance = 0, .quarterly = true}), std::nullopt);
    EXPECT_EQ(listedAdvance(1, {.advance = 5, .quarterly = true}), Currency(5));
    EXPECT_EQ(listedAdvance(3, {.advance = 0, .quarterly = true}), Currency());
    EXPECT_EQ(listedAdvance(3, {.advance = 5, .simplified = true}), std::nullopt);
}
