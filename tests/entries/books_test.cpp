#include "entries/books.h"
#include <gtest/gtest.h>

using enum EntryKind;

static std::string codes(const Choices &choices)
{
    QStringList list;
    for (const Choice &choice : choices)
        list << QString::number(choice.code);
    return list.join(' ').toStdString();
}

TEST(Offers, KindsOfEntryFollowTheBooks)
{
    struct Case {
        const char *what;
        Books books;
        const char *kinds;
    };
    const Books notPayer{.vatPayer = false, .vatPayerAtEnd = false};
    Books taxi = notPayer, lumpSum, rental, home, former, onlyVat12;
    taxi.taxi = true;
    lumpSum.kind = Books::LumpSum;
    rental.kind = Books::RentalAtLumpSum;
    home.kind = Books::FullAccounting;
    home.foreignTrade = false;
    former = {.vatPayer = false, .foreignTrade = false, .foreignEntries = true};
    onlyVat12 = {.taxi = true, .vat7 = false};
    for (const auto &[what, books, kinds] :
         std::initializer_list<Case>{{"not a VAT payer", notPayer, "1 5 10 11 12"},
                                     {"taxi driver", taxi, "1 15 5 10 11 12"},
                                     {"VAT payer", {}, "1 2 3 4 13 5 6 7 14 8 9 10 11 12"},
                                     {"lump sum", lumpSum, "1 2 3 4 13 5 6 7 14 8 9 11"},
                                     {"rental", rental, "1 5 11"},
                                     {"full accounting without foreign trade", home, "1 5 8 9 10 11 12 16 17"},
                                     {"former VAT payer with exports", former, "1 2 3 4 13 5 6 7 14 8 9 10 11 12"},
                                     {"taxi that files only VAT-12", onlyVat12, "15 5 10 11 12"}})
        EXPECT_EQ(codes(offeredKinds(books)), kinds) << what;
}

TEST(Offers, ColumnsFollowTheBooksAndTheKind)
{
    struct Case {
        Books books;
        EntryKind kind;
        const char *columns;
    };
    const Books ledger{.year = 2013}, old{.year = 2006}, notPayer{.vatPayer = false, .year = 2013},
        taxi{.taxi = true, .year = 2013}, lumpSum{.kind = Books::LumpSum, .year = 2013},
        lumpSumNotPayer{.kind = Books::LumpSum, .vatPayer = false, .year = 2013},
        rental{.kind = Books::RentalAtLumpSum, .year = 2013};
    for (const auto &[books, kind, columns] : std::initializer_list<Case>{{ledger, Sale, "6 7 8"},
                                                                          {ledger, Purchase, "9 10 13 14 18"},
                                                                          {old, Purchase, "9 10 11 13 14 18"},
                                                                          {notPayer, Purchase, "9 10 13 18"},
                                                                          {taxi, Purchase, "9 10 13"},
                                                                          {ledger, Payroll, "12"},
                                                                          {ledger, Stocktaking, "17"},
                                                                          {lumpSum, Sale, "0 1 2 3 4 5 8 22"},
                                                                          {lumpSum, Purchase, "14 15 16 18"},
                                                                          {lumpSumNotPayer, Purchase, "15 16 18"},
                                                                          {rental, Sale, "8 19 21"}})
        EXPECT_EQ(codes(offeredColumns(books, kind)), columns) << int(kind);
    EXPECT_EQ(codes(columnsOfBooks(lumpSum)), "0 1 2 3 4 5 8 14 15 16 18 22 23");
    EXPECT_EQ(codes(columnsOfBooks(lumpSum, true)), "0 1 2 3 4 5 15 16 22 23");
    EXPECT_EQ(codes(columnsOfBooks(rental)), "19 20 21");

    EXPECT_EQ(defaultColumn(ledger, Sale, {}), 6);
    const Books company{.kind = Books::FullAccounting, .year = 2013};
    EXPECT_EQ(defaultColumn(company, Sale, {}), 8) << "it keeps registers only";
    EXPECT_EQ(defaultColumn(company, Purchase, {}), 14);
    EXPECT_EQ(defaultColumn(company, Payroll, {}), 12);
    EXPECT_EQ(defaultColumn(rental, Sale, QDate(2011, 12, 31)), 21);
    EXPECT_EQ(defaultColumn(rental, Sale, QDate(2012, 1, 1)), 19);
}

TEST(Offers, VatModesFollowTheMethodAndTheYear)
{
    struct Case {
        Books::Method method;
        EntryKind kind;
        int year, byDefault;
        const char *modes;
    };
    using enum Books::Method;
    for (const auto [method, kind, year, byDefault, modes] : {Case{Accrual, Sale, 2013, 4, "4 5 6 7 11 9"},
                                                              {Accrual, Sale, 2014, 15, "15 4 13 9"},
                                                              {Accrual, Purchase, 2013, 0, "0 2 12 1 3"},
                                                              {Accrual, Purchase, 2014, 0, "0 16 2 12 3"},
                                                              {Cash, Sale, 2012, 8, "8 9"},
                                                              {Cash, Sale, 2013, 13, "13 14 9"},
                                                              {Cash, EuSupply, 2014, 13, "13 14 9"},
                                                              {Cash, GoodsExport, 2014, 13, "13 14 9"},
                                                              {Cash, InternalInvoice, 2013, 4, "4 9"},
                                                              {CashAndAccrual, Sale, 2012, 4, "4 13 5 6 8 7 11 9"},
                                                              {Cash, Purchase, 2013, 2, "2 12 3"},
                                                              {Accrual, Payroll, 2014, -1, ""}}) {
        EXPECT_EQ(codes(offeredVatModes({}, method, kind, year)), modes) << int(kind) << ' ' << year;
        EXPECT_EQ(defaultVatMode(method, kind, year), byDefault) << int(kind) << ' ' << year;
    }
}

TEST(Offers, RatesFollowTheKind)
{
    EXPECT_EQ(codes(offeredRates({}, GoodsExport)), "2 6 10");
    EXPECT_EQ(codes(offeredRates({}, Sale, true)), "0");
    EXPECT_EQ(codes(offeredRates({}, Purchase)), "0 1 2 3 8 4 7 5 9 6 10");
    EXPECT_EQ(codes(offeredRates({.taxi = true, .vat7 = false}, Taxi)), "3 8");
    EXPECT_EQ(codes(offeredPurposes(EuAcquisition)), "0 1 2 4");
}
