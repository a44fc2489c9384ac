/*
 * Checks the figures derived from a stored PIT-5 row: deductions that have no column of their own
 * are found as differences, and the tax left is compared between the linear way and the scale.
 * Rows hold just the columns a test names.
 */
#include "tax/taxdue.h"

#include <gtest/gtest.h>

static Row pit5(std::initializer_list<std::pair<const char *, Currency>> amounts)
{
    Row row;
    for (const auto &[column, amount] : amounts)
        row.set(column, amount);
    return row;
}

TEST(TaxDue, TellsWhatTheRowDoesNotKeepApart)
{
    const Row row = pit5({{"D_dochod", 0},
                          {"D_strata", 30},
                          {"R_dochod", 1000},
                          {"O_dochod", 700},
                          {"P_zwiekszenie", 50},
                          {"O_spoleczne", 200},
                          {"P_podatek", 500},
                          {"L_zdrowotne", 100},
                          {"Z_po_odlicz", 340},
                          {"Podatek_zagr", 150}});
    const TaxDueFigures f = taxDueFigures(row, pit5({{"Podatek_zagr", 100}}), {});
    // 1000 - 700 - 200 leaves 100, and the 20 of the increase that the loss doesn't cover brings
    // it to 80.
    EXPECT_EQ(f.otherFromIncome, 80) << "the loss covers 30 of what raises the base";
    // Foreign tax is kept as a running sum, so the row before is subtracted: 150 - 100.
    EXPECT_EQ(f.foreignTax, 50);
    EXPECT_EQ(f.otherFromTax, 60);
}

TEST(TaxDue, ComparesTheWaysToBeTaxed)
{
    Row row = pit5({{"P_podstawa", 10000},
                    {"P_podatek", 1900},
                    {"L_zdrowotne", 300},
                    {"L_art27g", 40},
                    {"Z_po_odlicz", 1560},
                    {"Podatek_zagr", 10}});
    row.set("@PIT5L", true);
    const TaxDueYear year = {.healthInsurance = 350, .scaleTax = 1200};
    // 1200 less 350 of insurance, 40 of relief and 10 of foreign tax. The deductions of the row,
    // 300 and 40, explain all of 1900 - 1560, so nothing else is taken off.
    EXPECT_EQ(taxDueFigures(row, {}, year).scaleTaxLeft, 800) << "the relief is taken off once";
    row.set("@PIT5L", false);
    row.set("Z_po_odlicz", Currency(1500));
    // 1900 - 350 - 40 - 10, with the insurance of the year and not the 300 in the row.
    EXPECT_EQ(taxDueFigures(row, {}, year).linearTaxLeft, 1500);
    EXPECT_EQ(taxDueFigures(row, {}, year).scaleTaxLeft, 700) << "with 100 of other deductions";
    EXPECT_EQ(taxDueFigures(row, {}, {.healthInsurance = 9000}).linearTaxLeft, 0);
}
