/*
 * Checks the PIT-5 advance, by the scale and by the linear 19 %, along with the helpers for the
 * tax scale, the owner's share of income, locked rows and column names. The calculation works on
 * the year so far: income comes in through the prior sums, deductions are taken until nothing is
 * left, and what earlier rows already declared is subtracted. Most tests use a single row whose
 * own income stands for the whole year so far; one builds twelve rows in order.
 */
#include "tax/pit5.h"
#include <gtest/gtest.h>

// The second threshold is empty in 2012, which leaves two rates, 18 and 32 %. The 2008 scale has
// three. The last number is the yearly allowance.
static const TaxScale scale2012{85528, {}, 18, 32, {}, 556.02_zl};
static const TaxScale scale2008{44490, 85528, 19, 30, 40, 586.85_zl};

/// A first row of a year with its own income, as the year so far.
static Pit5Row reckon(Pit5Row row, Pit5Owner owner = {}, Pit5PriorSums prior = {})
{
    // Both incomes in the given sums are overwritten, so a caller can pass only the other prior
    // amounts.
    prior.business = {row.D0.przychod, row.D0.koszty};
    prior.rental = {row.N0.przychod, row.N0.koszty};
    // The scale of 2012 serves rows of other years too; the year in the period changes just the
    // rules of rounding and payment.
    return CalculatePit5(row, prior, owner, scale2012);
}

static Pit5Row january(Currency revenue, Currency costs, Pit5Entered entered = {}, int year = 2012)
{
    Pit5Row row{.period = {year, 0}, .linear = true, .own = entered};
    row.D0 = {.przychod = revenue, .koszty = costs};
    return row;
}

TEST(Pit5, LinearTaxOfAMonth)
{
    // 10000 - 4000 - 800 = 5200, 19 % of it is 988, and less 250 of health insurance 738 is due.
    // Half a złoty in the base rounds up, and a loss gives a base of 0.
    const Pit5Row row = reckon(january(10000, 4000, {.O_spoleczne = 800, .L_zdrowotne = 250}));
    EXPECT_EQ(row.D, (Pit5Result{10000, 4000, 6000, 0}));
    EXPECT_EQ(row.P_podstawa, 5200);
    EXPECT_EQ(row.P_podatek, 988);
    EXPECT_EQ(row.T_do_zaplaty, 738);
    EXPECT_EQ(reckon(january(1234.50_zl, 0)).P_podstawa, 1235);
    EXPECT_EQ(reckon(january(100, 4000)).P_podstawa, 0);
}

TEST(ScaleTax, EachOwnerReachesHisRates)
{
    struct Case {
        Currency base;
        const TaxScale &scale;
        RateLimit limit;
        bool allowance;
        Currency tax;
    };
    // In 2012 the first rate takes 15395.04 from 85528 and the second 4631.04 from the other
    // 14472, together 20026.08, or 19470.06 after the allowance. Held to the first rate, the whole
    // 100000 is taxed at 18 %. An income equal to the threshold stays wholly in the first rate.
    for (const auto &[base, scale, limit, allowance, tax] : std::initializer_list<Case>{
             {100000, scale2012, RateLimit::TwoRates, true, 19470.06_zl},
             {100000, scale2012, RateLimit::TwoRates, false, 20026.08_zl},
             {100000, scale2012, RateLimit::FirstRate, false, 18000},
             {3000, scale2012, RateLimit::TwoRates, true, 0}, // 540.00 is less than the allowance
             {100000, scale2008, RateLimit::None, false, 8453.10_zl + 12311.40_zl + 5788.80_zl},
             {100000, scale2008, RateLimit::TwoRates, false, 8453.10_zl + 16653},
             {44490, scale2008, RateLimit::None, false, 8453.10_zl},
             {100000, scale2012, RateLimit::None, false, 20026.08_zl}}) // two rates are all there are
        EXPECT_EQ(scaleTax(base, scale, limit, allowance), tax) << base.toString().toStdString();
}

TEST(Pit5, ALossDoesNotLowerTheOtherIncome)
{
    Pit5Row row = january(10000, 12000);
    row.N0 = {.przychod = 3000};
    const Pit5Row reckoned = reckon(row);
    EXPECT_EQ(reckoned.D, (Pit5Result{10000, 12000, 0, 2000}));
    EXPECT_EQ(reckoned.R.dochod, 3000);
    EXPECT_EQ(reckoned.P_podstawa, 3000);
    // ... but it covers what raises the base.
    for (const auto &[costs, base] : {std::pair{Currency(12000), 3000}, {10300, 3200}, {9000, 4500}}) {
        row.D0.koszty = costs;
        row.own.P_zwiekszenie = 500;
        EXPECT_EQ(reckon(row).P_podstawa, base) << costs.toString().toStdString();
    }
    row.own.P_zwiekszenie = -500; // what was added too much the year before
    EXPECT_EQ(reckon(row).P_podstawa, 3500);
    row.D0.koszty = 12000;
    // A negative increase lowers the base when the business has income, but with a loss the 3000
    // from rental stays untouched.
    EXPECT_EQ(reckon(row).P_podstawa, 3000);
}

TEST(Pit5, DeductionsStopWhereNothingIsLeft)
{
    const Pit5Row row =
        reckon(january(1000, 0, {.S_straty = 400, .O_spoleczne = 800, .O_spoleczne_art26 = 700, .L_zdrowotne = 50}));
    // After 400 of losses 600 is left, so the insurance stops there, and the part under article 26
    // can't exceed what was deducted in all.
    EXPECT_EQ(row.total.O_spoleczne, 600);
    EXPECT_EQ(row.total.O_spoleczne_art26, 600);
    EXPECT_EQ(row.total.L_zdrowotne, 0);
    EXPECT_EQ(row.T_do_zaplaty, 0);

    Pit5Row byScale =
        january(100000, 0, {.L_zdrowotne = 19000, .L_art27g = 100, .L_inwest = 400, .L_uczniowie = 400, .L_inne = 9});
    byScale.linear = false;
    const Pit5Row taxed = reckon(byScale, {.limit = RateLimit::TwoRates, .allowance = true});
    // The tax of 19470.06 less 19000 and 400 leaves 70.06 of the 400 entered.
    EXPECT_EQ(taxed.total.L_uczniowie, 70.06_zl);
    EXPECT_EQ(taxed.total.L_inne, 0);
    EXPECT_EQ(taxed.Z_po_odlicz, 0);
}

TEST(Pit5, NothingFallsBelowZero)
{
    const Pit5Row losses = reckon(january(1000, 0, {.S_straty = 1500, .O_spoleczne = 800, .O_odliczenia = 100}));
    EXPECT_EQ(losses.total.O_spoleczne, 0);
    // Losses stop at the income of 1000 and insurance at 0, but O_odliczenia isn't limited here,
    // so this amount goes below zero and only the base is held at 0.
    EXPECT_EQ(losses.O_dochod, -100);
    EXPECT_EQ(losses.P_podstawa, 0);
    // A tax of 190
    const Pit5Row reliefs = reckon(january(1000, 0, {.L_zdrowotne = 150, .L_zdrowotne_art27 = 170, .L_art27g = 100}));
    EXPECT_EQ(reliefs.total.L_zdrowotne_art27, 150);
    EXPECT_EQ(reliefs.Z_po_odlicz, 0);
    // With no decision entered, 900 counted before would make the difference negative; it is taken
    // as 0, so the advance doesn't grow above 190.
    EXPECT_EQ(reckon(january(1000, 0), {}, {.C_nin_dekl = 900}).T_do_zaplaty, 190);
}

TEST(Pit5, AdvancesOfAYearAddUpToItsTax)
{
    const Currency incomes[]{1234.56_zl, -3000, 0, 8000.49_zl, 0.51_zl, 777, -777, 12000, 1, 2, 3, 4567.89_zl};
    std::vector<Pit5Row> rows;
    RevenueAndCosts soFar;
    Currency advances;
    for (int month = 0; month < 12; ++month) {
        // The year so far must include this month before the row is calculated, as the row itself
        // has no income filled in. A negative income is entered as costs.
        soFar.revenue += std::max(incomes[month], Currency());
        soFar.costs += std::max(-incomes[month], Currency());
        Pit5Row row{.period = {2012, month}, .linear = true, .own = {.O_spoleczne = 100, .L_zdrowotne = 20}};
        rows.push_back(CalculatePit5(row, LoadPit5PriorSums(rows, soFar, {}), {}, scale2012));
        advances += rows.back().T_do_zaplaty;
        EXPECT_EQ(rows.back().Z_suma, advances);
    }
    const Pit5Row &year = rows.back();
    EXPECT_EQ(year.total.O_spoleczne, 1200);
    // The incomes add up to 22809.45, less 1200 of insurance 21609.45, so the base is 21609.
    EXPECT_EQ(year.P_podstawa, (soFar.revenue - soFar.costs - 1200).rounded(0));
    EXPECT_LE((advances - year.Z_po_odlicz).abs(), 1) << "whole złoty each month, the next one makes up for it";
}

TEST(Pit5, RoundsByTheRulesOfItsYear)
{
    // A tax of 123.44 (19 % of 649.70, base 650: 123.50)
    struct Case {
        int year;
        Currency advance;
    };
    // 123.50 and 124 both show that the base is rounded before the tax: 123.44 would give 123.40
    // and 123. From 2006 advances are in whole złoty.
    for (const auto &[year, advance] :
         std::initializer_list<Case>{{2004, 123.50_zl}, {2005, 123.50_zl}, {2006, 124}, {2012, 124}})
        EXPECT_EQ(reckon(january(649.70_zl, 0, {}, year)).Z_miesiac, advance) << year;

    struct Inventory {
        int year;
        Currency percent, income, tax;
    };
    // In 2005 the percentage is cut to 12, from 2006 it keeps its decimals. The tax is 10 %, so
    // 129.60 becomes 130.
    for (const auto &[year, percent, income, tax] :
         {Inventory{2005, 12.96_zl, 1200, 120}, {2006, 12.96_zl, 1296, 130}}) {
        Pit5Row row = january(0, 0, {}, year);
        row.T0_Rpodatek = 10000;
        row.T0_Rwskaznik = percent;
        row = reckon(row);
        EXPECT_EQ(row.T0_Rdochod, income) << year;
        EXPECT_EQ(row.T_do_zaplaty, tax) << year;
    }
    Pit5Row empty = january(0, 0);
    // No inventory entered gives no tax at all, while an entered 0 gives a tax of 0.
    EXPECT_EQ(reckon(empty).T_remanent, std::nullopt);
    empty.T0_Rpodatek = 0;
    EXPECT_EQ(reckon(empty).T_remanent, Currency(0));
}

TEST(Pit5, SimplifiedAdvance)
{
    const Pit5Owner owner{.fixedAdvance = 400};
    Pit5Row may = january(10000, 0, {.L_zdrowotne = 250});
    may.period.month = 4;
    const Pit5Row reckoned = reckon(may, owner);
    // Five months of 400 by May; the month pays 400 - 250 = 150, whatever the income.
    EXPECT_EQ(reckoned.P_podatek, 2000);
    EXPECT_EQ(reckoned.Z_miesiac, 150);

    may.period.month = 11;
    // December shows the real tax, 19 % of 10000, though from 2012 the payment is still the fixed
    // one. In 2011 it is 1900 - 250 = 1650.
    EXPECT_EQ(reckon(may, owner).P_podatek, 1900);
    EXPECT_EQ(reckon(may, owner).Z_miesiac, 150);
    may.period.year = 2011;
    EXPECT_EQ(reckon(may, owner).Z_miesiac, 1650) << "until 2011 December settled the year";
}

TEST(Pit5, TaxPaidAbroadCountsInDecember)
{
    Pit5Row row = january(10000, 0);
    row.period.month = 11;
    EXPECT_EQ(reckon(row, {}, {.Podatek_zagr = 300}).P_podatek, 1600) << "taken over from the row before";
    // An amount in the row itself takes the place of the one from the row before, and the tax
    // stops at 0. November ignores it.
    row.Podatek_zagr = 5000;
    EXPECT_EQ(reckon(row, {}, {.Podatek_zagr = 300}).P_podatek, 0);
    row.period.month = 10;
    EXPECT_EQ(reckon(row).P_podatek, 1900);
}

TEST(Pit5, DecisionOfTheTaxOfficeLimitsTheAdvance)
{
    const Pit5Row row =
        reckon(january(10000, 0, {.C_decyzja = 500}), {}, {.entered = {.C_decyzja = 1000}, .C_nin_dekl = 900});
    // Decisions of 1000 and 500 less the 900 already used leave 600, which lowers the advance of
    // 1900 to 1300.
    EXPECT_EQ(row.C_nin_dekl, 600);
    EXPECT_EQ(row.T_do_zaplaty, 1300);
    EXPECT_EQ(reckon(january(1000, 0, {.C_decyzja = 500})).T_do_zaplaty, 0);
}

TEST(Pit5, OnePercentIsCutToTenGrosze)
{
    Pit5Row row = january(6577, 0); // a tax of 1249.63, so 1250
    row.T0_opp2007 = 20;
    // The limit is 1 % of the rounded tax, cut down and not rounded: 12.35 becomes 12.30. A
    // smaller entered amount stays as it is.
    EXPECT_EQ(reckon(row).T_opp2007, 12.50_zl);
    row.D0.przychod = 6498; // 1234.62: 12.35
    EXPECT_EQ(reckon(row).T_opp2007, 12.30_zl);
    row.T0_opp2007 = 5;
    EXPECT_EQ(reckon(row).T_opp2007, 5);
}

TEST(Pit5, NovemberRemindsOfDecember)
{
    Pit5Row row = january(10000, 0, {}, 2011);
    row.period.month = 10;
    EXPECT_EQ(DecemberAdvanceNotice(reckon(row))->number, 38);
    row.period.year = 2005;
    EXPECT_EQ(reckon(row).T_do_zaplaty, 1900);
    row.period.year = 2004;
    // In 2004 November pays twice its advance of 1900, to cover December as well.
    EXPECT_EQ(reckon(row).T_do_zaplaty, 3800) << "paid together";
    row.period = {2011, 11, true};
    EXPECT_EQ(DecemberAdvanceNotice(reckon(row))->number, 138);
    row.period = {2012, 10};
    EXPECT_FALSE(DecemberAdvanceNotice(reckon(row)));
}

TEST(OwnersIncome, SharesTheSumOfEqualMonths)
{
    const IncomeItem half{1, 0.01_zl, 0.03_zl, 50}, third{1, 100, 10, 33.33_zl}, other{2, 0.01_zl, 0, 50};
    // Months of the same firm and share are summed before the share is taken: half of 0.02 is
    // 0.01, whereas rounding each month would give 0.02.
    EXPECT_EQ(ownersIncome(std::array{half, half}), (RevenueAndCosts{0.01_zl, 0.03_zl}));
    // Another firm is rounded apart even at the same share, so 0.005 becomes 0.01 twice.
    EXPECT_EQ(ownersIncome(std::array{half, third, other}),
              (RevenueAndCosts{0.01_zl + 33.33_zl + 0.01_zl, 0.02_zl + 3.33_zl}));
}

TEST(TaxRow, IsLockedWhenClosedOrAhead)
{
    const QDate may(2012, 5, 15);
    // Months count from 0, so 4 is May, the current month, and 5 is still ahead. A quarterly row
    // with 5 is open, because its quarter has begun.
    EXPECT_FALSE(isTaxRowLocked({2012, 4}, false, may, 2012));
    EXPECT_TRUE(isTaxRowLocked({2012, 5}, false, may, 2012));
    EXPECT_FALSE(isTaxRowLocked({2012, 5, true}, false, may, 2012));
    EXPECT_TRUE(isTaxRowLocked({2012, 8, true}, false, may, 2012));
    EXPECT_TRUE(isTaxRowLocked({2012, 0}, true, may, 2012));
    EXPECT_FALSE(isTaxRowLocked({2011, 11}, false, may, 2011)) << "working on a year that is over";
    EXPECT_FALSE(isTaxRowLocked({2011, 11}, false, may, 2012));
}

TEST(Pit5, EveryAmountHasAColumn)
{
    Pit5Row row;
    QStringList names;
    for (const auto &[name, amount, keepsZero] : columnsOf(row))
        names << name;
    // The count must change with each amount added to or removed from the columns.
    EXPECT_EQ(names.size(), 80);
    EXPECT_EQ(names.removeDuplicates(), 0);
    for (const char *name : {"D0_przychod", "R_strata", "L0_art27g", "O_spoleczne_art26", "T0_opp2007"})
        EXPECT_TRUE(names.contains(name)) << name;
}
