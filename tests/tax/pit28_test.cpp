/*
 * Checks the monthly, quarterly and yearly lump-sum calculation with figures worked out by hand.
 * Rows are built by one helper and passed through another, which loads the sums of the earlier
 * rows before calculating. Tests that span several months append each result to a vector and hand
 * it to the next call, so rows must be reckoned in order. Amounts in arrays stand in the order of
 * the rates; the two used most here are the second, 5.5 %, and the third, 8.5 %.
 */
#include "tax/pit28.h"
#include <gtest/gtest.h>

static constexpr Pit28Owner byPeriod{true, true}, throughTheYear{false, false};

// Months count from 0, so 11 is December. Revenue goes in as the firm's own D part; what a test
// needs besides that it sets on the returned row before reckoning.
static Pit28Row period(int year, int month, ByRate business, Pit28Entered entered = {})
{
    return {.period = {year, month}, .own = {.D = business}, .entered = entered};
}

// The same owner must decide both how the prior sums are loaded and how the row is calculated, or
// the sums would not fit the way of taxing.
static Pit28Row reckon(const Pit28Row &row, const std::vector<Pit28Row> &earlier = {}, Pit28Owner owner = byPeriod)
{
    return CalculatePit28(row, LoadPit28PriorSums(earlier, isTaxedByItself(row.period, owner), {}, {}), owner);
}

TEST(Pit28, TaxesAMonthByItself)
{
    // Shares of 33.33 and 66.67 % split 800 into 266.64 and 533.36. The bases 4733.36 and 9466.64
    // round to 4733 and 9467, the tax is 260.32 + 804.70 = 1065.02, and less 199.40 it is 865.62,
    // paid as 866.
    const Pit28Row row = reckon(period(2012, 0, {0, 5000, 10000}, {.O_spoleczne = 800, .L_zdrowotne = 199.40_zl}));
    EXPECT_EQ(row.UE, (ByRate{0, 33.33_zl, 66.67_zl}));
    EXPECT_EQ(row.OR, (ByRate{0, 266.64_zl, 533.36_zl}));
    EXPECT_EQ(row.PR, (ByRate{0, 4733, 9467}));
    EXPECT_EQ(row.RR, (ByRate{0, 260.32_zl, 804.70_zl}));
    EXPECT_EQ(row.L_ryczalt, 1065.02_zl);
    EXPECT_EQ(row.T_do_zaplaty, 866);
    EXPECT_EQ(row.I[0], 866);
}

/// Though the shares make 99.99 %.
TEST(Pit28, SpreadsAllOfTheDeductions)
{
    const Pit28Row row =
        reckon(period(2014, 11, {1983.33_zl, 27100, 14750.50_zl}, {.O_spoleczne = 8597.56_zl}), {}, throughTheYear);
    // Rounded shares alone would give 388.61 + 5315.01 + 2893.08 = 8596.70. The missing 0.86 lands
    // on the second rate, which has the largest share here, so that no deduction is lost.
    EXPECT_EQ(row.UE, (ByRate{4.52_zl, 61.82_zl, 33.65_zl}));
    EXPECT_EQ(row.OR, (ByRate{388.61_zl, 5315.87_zl, 2893.08_zl})) << "8597.56 together";
}

TEST(Pit28, CorrectionOfRevenueLeavesAnOverpayment)
{
    // January owes 850. With the correction the year so far has 5000 of revenue and 425 of tax, so
    // the month itself shows 0 instead of a negative amount and the other 425 becomes an
    // overpayment.
    const std::vector january{reckon(period(2012, 0, {0, 0, 10000}), {}, throughTheYear)};
    const Pit28Row row = reckon(period(2012, 1, {0, 0, -5000}), january, throughTheYear);
    EXPECT_EQ(row.T_zryczalt, 425);
    EXPECT_EQ(row.T_ryczalt_mies, 0);
    EXPECT_EQ(row.T_do_zaplaty, 0);
    EXPECT_EQ(row.T_nadplata, 425);
}

TEST(Pit28, CarriesInsuranceThatAMonthCannotUse)
{
    std::vector<Pit28Row> rows;
    Currency paidIn, usedSocial, usedHealth;
    for (const int revenue : {500, 0, 3000, 200}) {
        const Pit28Row row = period(2012, int(rows.size()), {0, 0, revenue}, {.O_spoleczne = 800, .L_zdrowotne = 200});
        // The argument is calculated before the vector grows, so the row sees just the months
        // before it.
        rows.push_back(reckon(row, rows));
        const Pit28Row &r = rows.back();
        paidIn += 1;
        usedSocial += r.O1_spoleczne;
        usedHealth += r.L1_zdrowotne;
        // Whatever was paid in is either used or still carried over, after each month: 500 used
        // and 300 left after the first, where 800 was paid.
        EXPECT_EQ(usedSocial + r.NadwyzkaSpoleczna, paidIn * 800);
        EXPECT_EQ(usedHealth + r.NadwyzkaZdrowotna, paidIn * 200);
        EXPECT_EQ(r.total.O_spoleczne, usedSocial);
    }
    EXPECT_EQ(rows[0].O1_spoleczne, 500);
    EXPECT_EQ(rows[0].NadwyzkaSpoleczna, 300);
    EXPECT_EQ(rows[1].NadwyzkaSpoleczna, 1100);
    EXPECT_EQ(rows[2].O1_spoleczne, 1900);
    // 3000 less the 1900 of social insurance carried this far leaves 1100, and 8.5 % of it is
    // 93.50, below the 600 of health insurance gathered in three months.
    EXPECT_EQ(rows[2].T_ryczalt, 0) << "93.50 is less than the health insurance carried over";
}

TEST(Pit28, OwnerChangesToTaxThroughTheYear)
{
    const Pit28Row january = reckon(period(2012, 0, {0, 0, 500}, {.O_spoleczne = 800}));
    ASSERT_EQ(january.NadwyzkaSpoleczna, 300);
    // A calculated row goes in again, so results left in it must be replaced and the entered 800
    // kept. The surplus of 300 exists when the month is taxed by itself, vanishes through the year
    // and comes back with the first owner.
    const Pit28Row again = reckon(january, {}, throughTheYear);
    EXPECT_EQ(again.total.O_spoleczne, 500);
    EXPECT_EQ(again.NadwyzkaSpoleczna, 0);
    EXPECT_EQ(reckon(again).NadwyzkaSpoleczna, 300);
}

TEST(Pit28, DecemberSettlesTheYear)
{
    for (const Pit28Owner owner : {byPeriod, throughTheYear, Pit28Owner{true, false}}) {
        std::vector<Pit28Row> rows;
        Currency paid;
        for (int month = 0; month < 12; ++month) {
            const Pit28Row row =
                period(2012, month, {0, 1000 + 10 * month, 2000 - month}, {.O_spoleczne = 100, .L_zdrowotne = 30});
            rows.push_back(reckon(row, rows, owner));
            // Overpayments count against payments, so that the net sum can be compared with the
            // tax of the whole year.
            paid += rows.back().T_do_zaplaty - rows.back().T_nadplata;
        }
        const Pit28Row &year = rows.back();
        // December is reckoned for the whole year even for an owner taxed by the month, which is
        // why the three owners must end with equal figures.
        EXPECT_FALSE(year.RyczaltMiesiecznie);
        EXPECT_EQ(sumOf(year.revenue.R()), 36594);
        EXPECT_EQ(year.total.O_spoleczne, 1200);
        EXPECT_EQ(paid, year.T_zryczalt);
        EXPECT_EQ(year.I_1_11 + year.I[11], year.T_zryczalt);
        // 12660 at 5.5 % and 23934 at 8.5 %, less 1200 by their shares 34.60 and 65.40 %: 12245 and 23149
        EXPECT_EQ(year.L_ryczalt, 673.48_zl + 1967.67_zl);
        // 673.48 + 1967.67 = 2641.15, less twelve times 30 of health insurance is 2281.15, rounded
        // to 2281.
        EXPECT_EQ(year.T_zryczalt, 2281);
    }
}

TEST(Pit28, AdditionsAndForeignTaxCountOnce)
{
    Pit28Row january = period(2012, 0, {0, 0, 10000}, {.L_dolicz = 100});
    january.foreign = {1000, 85, 15};
    const std::vector rows{reckon(january)};
    EXPECT_EQ(rows[0].T_do_zaplaty, 850 + 100 + 85 - 15);
    // The 85 of foreign tax is copied from January when February has none entered, yet it isn't
    // charged again. Entering 185 instead charges the difference of 100, hence 950.
    const Pit28Row february = reckon(period(2012, 1, {0, 0, 10000}), rows);
    EXPECT_EQ(february.foreign.Ryczalt_zagr, Currency(85)) << "taken over";
    EXPECT_EQ(february.T_do_zaplaty, 850);
    Pit28Row more = period(2012, 1, {0, 0, 10000});
    more.foreign.Ryczalt_zagr = 185;
    EXPECT_EQ(reckon(more, rows).T_do_zaplaty, 950);
    const Pit28Row throughYear = reckon(period(2012, 1, {0, 0, 10000}), rows, throughTheYear);
    EXPECT_EQ(throughYear.T_zryczalt, 1700 + 100 + 85 - 15);
    // 1870 for both months less the 1020 January already paid.
    EXPECT_EQ(throughYear.T_do_zaplaty, 850);
}

TEST(Pit28, RevenueFoundByTheOfficeIsTaxedHigher)
{
    // The first rate gives 12 % in 2003 and 15 % from 2004, which is four and five times 3 %. The
    // fifth gives 68 %, four times 17 %, but then 75 % and not 85 %. 12 % of 999.50 is 119.94, so
    // 120 also shows the rounding.
    for (const auto &[year, at3, at17] : {std::tuple{2003, 120, 680}, {2004, 150, 750}}) {
        Pit28Row row = period(year, 0, {});
        row.own.A = {999.50_zl};
        EXPECT_EQ(reckon(row).RA_razem, at3) << year;
        row.own.A = {0, 0, 0, 0, 1000};
        EXPECT_EQ(reckon(row).RA_razem, at17) << year;
    }
}

TEST(Pit28, DeductionsOfTheYearStopWhereNothingIsLeft)
{
    const Pit28Row row =
        reckon(period(2012, 11, {0, 0, 1000},
                      {.O_straty = 300, .O_spoleczne = 500, .O_odliczenia = 400, .O_odsetki = 50, .O_mieszk = 70}));
    // Deductions are taken in turn: 1000 less 300 and 500 leaves 200, which is all that is used of
    // the 400. Interest gets nothing, and the 70 for housing passes to the next year.
    EXPECT_EQ(row.total.O_odliczenia, 200);
    EXPECT_EQ(row.total.O_odsetki, 0);
    EXPECT_EQ(row.O_mieszk_nast, 70);
    EXPECT_EQ(row.T_do_zaplaty, 0);
    EXPECT_TRUE(row.Il_pitO);
    EXPECT_TRUE(row.Il_pitD);

    for (const int month : {5, 11}) {
        const Pit28Row row = reckon(
            period(2012, month, {0, 0, 1000}, {.O_straty = 5000, .O_spoleczne_art26 = 9, .L_zdrowotne_art27 = 9}));
        EXPECT_EQ(row.total.O_straty, 1000) << month;
        EXPECT_EQ(row.total.O_spoleczne_art26, 0) << month;
        EXPECT_EQ(row.total.L_zdrowotne_art27, 0) << month;
    }

    // The tax of 85 less 50 and 20 leaves 15 for housing; the other 25 of the 40 is carried on.
    const Pit28Row housing =
        reckon(period(2012, 11, {0, 0, 1000}, {.L_zdrowotne = 50, .L_odlicz = 20, .L_mieszk = 40}));
    EXPECT_EQ(housing.L_mieszk_rok, 15);
    EXPECT_EQ(housing.L_mieszk_nast, 25);
}

TEST(Pit28, DonationsByTheRulesOfTheYear)
{
    // A lump sum of 1700.04 (20000.50 at 8.5 %, base 20001: 1700.09), a donation and 1 % of 17.57 each
    struct Case {
        int year, month;
        Currency tax, donation, onePercent;
    };
    for (const auto &[year, month, tax, donation, onePercent] :
         std::initializer_list<Case>{{2004, 11, 1700.10_zl, 17.57_zl, 0},
                                     {2005, 0, 1700.10_zl, 17.57_zl, 0},
                                     {2005, 10, 1700.10_zl, 17, 0},
                                     {2005, 11, 1700, 17, 0},
                                     {2006, 11, 1700, 17, 0},
                                     {2007, 0, 1700, 17, 0},
                                     {2007, 1, 1700, 0, 17},
                                     {2012, 11, 1700, 0, 17}}) {
        const Pit28Row row =
            reckon(period(year, month, {0, 0, 20000.50_zl}, {.T_zmniejsz = 17.57_zl, .T_opp2007 = 17.57_zl}), {},
                   throughTheYear);
        // 1700.10 proves that the base is rounded first: 1700.04 would give 1700.00 at ten grosze.
        // From December 2005 the tax is in whole złoty.
        EXPECT_EQ(row.T_ryczalt, tax) << year << '-' << month + 1;
        // The 17 is the limit of 1 % of the tax, not a rounding, as 5.57 stays uncut in November
        // 2005 in the loop below.
        EXPECT_EQ(row.total.T_zmniejsz, donation) << year << '-' << month + 1;
        EXPECT_EQ(row.total.T_opp2007, onePercent) << year << '-' << month + 1;
        // The one percent that replaces the donation from February 2007 does not lower the lump
        // sum.
        EXPECT_EQ(row.T_zryczalt, tax - donation) << year << '-' << month + 1;
    }
    for (const auto &[year, month, donation] :
         {std::tuple{2005, 10, 5.57_zl}, {2005, 11, 5.50_zl}, {2006, 0, 5.57_zl}, {2006, 1, 5.50_zl}})
        EXPECT_EQ(
            reckon(period(year, month, {0, 0, 20000}, {.T_zmniejsz = 5.57_zl}), {}, throughTheYear).total.T_zmniejsz,
            donation);
}

TEST(Pit28, QuartersFillTheirMonths)
{
    std::vector<Pit28Row> rows;
    for (const int month : {2, 5, 8}) {
        Pit28Row row = period(2012, month, {0, 0, 1000});
        row.period.quarterly = true;
        rows.push_back(reckon(row, rows));
    }
    // A quarter is named by its last month, and its tax is listed there; the two months before
    // keep 0.
    EXPECT_EQ(rows[2].I, (std::array<Currency, 12>{0, 0, 85, 0, 0, 85, 0, 0, 85}));
    EXPECT_EQ(rows[2].I_1_11, 255);
}

TEST(Pit28, EveryAmountHasAColumn)
{
    Pit28Row row = period(2012, 0, {1, 2, 3, 4, 5, 6});
    row.own.N = {0, 0, 10, 0, 0, 20};
    QStringList names;
    for (const auto &[name, amount, keepsZero] : columnsOf(row))
        names << name;
    for (const auto &[name, amount] : sumColumnsOf(row)) {
        names << name;
        if (name == "R0_p3") {
            // The sum columns join the D and N parts: 3 + 10 at the third rate, 21 + 30 in all.
            EXPECT_EQ(amount, 13);
        } else if (name == "R0_razem") {
            EXPECT_EQ(amount, 51);
        }
    }
    // removeDuplicates returns how many names it dropped, so 0 means that no name occurs twice in
    // the two lists together.
    EXPECT_EQ(names.removeDuplicates(), 0);
    for (const char *name :
         {"D0_p1", "N0_p3", "N_p6", "A_p2", "UE_p1", "O0_spoleczne_art26", "T0_opp2007", "I_12", "S0_razem", "R_p6"})
        EXPECT_TRUE(names.contains(name)) << name;
    EXPECT_FALSE(names.contains("N0_p1"));
}
