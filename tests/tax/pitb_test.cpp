/*
 * Checks the PIT/B figures: a partnership split by the owner's share in each period, a business of
 * one's own summed from its periods, and the number of attachments needed.
 */
#include "tax/pitb.h"
#include <gtest/gtest.h>

TEST(Pitb, SplitsAPartnershipByTheSharesOfTheYear)
{
    const PitbFigures halved =
        pitbPartnership({.periods = {{.revenue = 1000, .share = 50}, {.revenue = 1000, .share = 25}}});
    EXPECT_EQ(halved.revenue, 2000);
    EXPECT_EQ(halved.ownRevenue, 750);
    // 500 + 250 of 2000 is 37.5 %. A computed share has six decimals and a comma; one that didn't
    // change has two.
    EXPECT_EQ(halved.share, "37,500000");

    const PitbFigures same = pitbPartnership(
        {.periods = {{.revenue = 10.01_zl, .costs = 20, .share = 33.33_zl}, {.revenue = 0.01_zl, .share = 33.33_zl}}});
    EXPECT_EQ(same.ownRevenue, 3.34_zl) << "rounded once for the whole stretch";
    // The income is that of the whole partnership, 10.02 - 20, not the owner's part.
    EXPECT_EQ(same.income, -9.98_zl);
    EXPECT_EQ(same.share, "33,33");
    EXPECT_EQ(pitbPartnership({.periods = {{.share = 50}, {.share = 20}}}).share, "0,00");
}

TEST(Pitb, AddsUpABusiness)
{
    const PitbFigures f = pitbBusiness(
        {.periods = {{.revenue = 100, .costs = 30, .income = 70}, {.revenue = 10, .costs = 90, .loss = 80}}});
    EXPECT_EQ(f.ownRevenue, 110);
    EXPECT_EQ(f.ownCosts, 120);
    EXPECT_EQ(f.income, -10);
}

TEST(Pitb, CountsTheAttachments)
{
    // One attachment holds two of the first kind and three of the second together, so the larger
    // need decides: 3 need two sheets, 7 need three.
    EXPECT_EQ(pitbAttachments(2, 3), 1);
    EXPECT_EQ(pitbAttachments(3, 0), 2);
    EXPECT_EQ(pitbAttachments(0, 7), 3);
}
