/*
 * Checks into which places of a BookSums the four functions for ledger, sales, purchases and
 * transactions put an amount. Each case starts from empty sums, adds rows and compares the text
 * that told() makes of them. As told() names every place that is not zero, an amount that lands in
 * a wrong place fails as well as one that is missing.
 */
#include "print/books/sums.h"
#include <gmock/gmock.h>

namespace {

using K = EntryKind;

/// "0=100 1=23": the sums that are not 0.
std::string told(const BookSums &sums)
{
    QStringList words;
    for (int i = 0; i < BookSums::count; ++i)
        if (!sums[i].isZero())
            words << QString("%1=%2").arg(i).arg(sums[i].toString(0));
    return words.join(u' ').toStdString();
}

// Net, VAT and gross differ, so the expected text shows which of them was added. They stay 100, 23
// and 123 whatever the rate.
PrintedVatRow row(K kind, VatRate rate, int rowKind = 0, int purpose = 1)
{
    return {.entry = kind, .kind = rowKind, .rate = rate, .purpose = purpose, .net = 100, .vat = 23, .gross = 123};
}

} // namespace

TEST(BookSums, OfTheLedgerFollowItsColumns)
{
    BookSums sums;
    for (int column = 0; column < 24; ++column)
        addToLedger(sums, column, column + 1);
    // Each column brings its own number plus one, so the 18 in place 7 is that of column 17.
    EXPECT_EQ(told(sums), "0=7 1=8 2=10 3=11 4=12 5=13 6=14 7=18");
    BookSums lumpSum;
    for (int column = 0; column < 24; ++column)
        addToRevenue(lumpSum, column, column + 1);
    // No column brings more than 24, so 27 and 25 are sums of several columns; 27 equals the 4 and
    // 23 of places 1 and 2.
    EXPECT_EQ(told(lumpSum), "0=27 1=4 2=23 3=25 4=1 5=6 6=24");
}

TEST(BookSums, OfSalesFollowRateAndKind)
{
    // Place 9 gathers the VAT of the taxed rates. The rate of 4% counts only for a taxi, in the
    // places of 5%, and an empty text means that the row is left out.
    struct {
        PrintedVatRow row;
        bool taxi;
        const char *sums;
    } cases[] = {
        {row(K::Sale, VatRate::R23), false, "0=100 1=23 9=23"},
        {row(K::Sale, VatRate::R7), false, "2=100 3=23 9=23"},
        {row(K::Sale, VatRate::R5), false, "4=100 5=23 9=23"},
        {row(K::Taxi, VatRate::R4), true, "4=100 5=23 9=23"},
        {row(K::Sale, VatRate::R4), false, ""},
        {row(K::Sale, VatRate::Zw), false, "8=100"},
        {row(K::Sale, VatRate::R0), false, "6=100"},
        {row(K::TravellerSale, VatRate::R0), false, "6=100 7=100"},
        {row(K::EuSupply, VatRate::R0), false, "10=100"},
        {row(K::GoodsExport, VatRate::R0), false, "11=100"},
        {row(K::ServiceExport, VatRate::Np), false, "12=100"},
        {row(K::Sale, VatRate::Np), false, ""},
    };
    for (const auto &[vatRow, taxi, expected] : cases) {
        BookSums sums;
        addToSales(sums, vatRow, taxi);
        EXPECT_EQ(told(sums), expected) << int(vatRow.entry) << ' ' << int(vatRow.rate);
    }
}

TEST(BookSums, OfPurchasesFollowTheirPurpose)
{
    // Purposes 1 and 2 split net and VAT, while 0, 3 and 4 put the gross 123 in one place and
    // repeat the VAT in place 12, 10 or 11. With wholeCars the net follows carPurpose instead, and
    // only the VAT goes where the gross went.
    struct {
        int kind, purpose, carPurpose;
        bool wholeCars;
        const char *sums;
    } cases[] = {
        {0, 1, 0, false, "0=100 1=23"},      {0, 2, 0, false, "2=100 3=23"},
        {0, 0, 0, false, "4=123 12=23"},     {0, 3, 0, false, "4=123 10=23"},
        {0, 4, 0, false, "4=123 11=23"},     {0, 4, 1, true, "0=100 4=23 11=23"},
        {2, 4, 2, true, "7=100 9=23 11=23"}, {2, 1, 0, false, "5=100 6=23"},
        {2, 0, 0, false, "9=123 12=23"},     {0, 5, 0, false, ""},
    };
    for (const auto &[kind, purpose, carPurpose, wholeCars, expected] : cases) {
        PrintedVatRow purchase = row(K::Purchase, VatRate::R23, kind, purpose);
        purchase.carPurpose = carPurpose;
        BookSums sums;
        addToPurchases(sums, purchase, wholeCars);
        EXPECT_EQ(told(sums), expected) << kind << ' ' << purpose;
    }
}

TEST(BookSums, OfTransactionsCountAnImportOnce)
{
    PrintedVatRow import = row(K::GoodsImport, VatRate::R23);
    import.goodsImport = true;
    BookSums purchases, sales;
    addToTransactions(purchases, import, false);
    addToTransactions(sales, import, true);
    // An import added twice would show 200 and 46 here. As a sale it also brings its VAT to place
    // 12.
    EXPECT_EQ(told(purchases), "0=100 1=23 4=100 5=23");
    EXPECT_EQ(told(sales), "0=100 1=23 4=100 5=23 12=23");
}
