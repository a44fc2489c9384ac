#pragma once

#include "print/books/entries.h"
#include <vector>

/// The books that are printed in pages. Their numbers are kinds of printouts.
enum class Book {
    Ledger = 212,
    LedgerSummary = 213,
    Revenue = 214, ///< of the lump-sum tax
    RevenueSummary = 215,
    SalesVat = 216,
    PurchaseVat = 217,
    PurchaseKinds = 218,
    AllPurchaseRates = 249,
    GoodsPurchaseRates = 250,
    OtherPurchaseRates = 251,
    OtherSales = 252,
    TaxiVat = 259,
    ForeignSalesVat = 269,
};
constexpr bool isVatRegister(Book book)
{
    return book > Book::RevenueSummary;
}
/// The part of the purchases that is listed by rate: all, goods for resale, or the others.
constexpr bool isByRate(Book book)
{
    return book == Book::AllPurchaseRates || book == Book::GoodsPurchaseRates || book == Book::OtherPurchaseRates;
}
constexpr bool isSalesRegister(Book book)
{
    return book == Book::SalesVat || book == Book::TaxiVat || book == Book::ForeignSalesVat;
}

/// Which rows a VAT register shows, as "Rejestry VAT - wydruk" asks for them.
struct RegisterOptions {
    enum EntryDates { AllDates, SameMonth, EarlierMonths }; ///< when the entries were made, against the VAT
    enum Purchases { AllPurchases, OnlyFixedAssets, NoFixedAssets };
    enum Order { ByVatDate, ByIssueDate };

    int branch = -1; ///< "@I" in REJKS, -1 for all
    bool shortForm = false; ///< contractors by their short names, and no events
    bool laterPeriods = false; ///< only what was entered in the period and is settled later
    bool badDebtsOnly = false;
    int entryDates = AllDates;
    int purchases = AllPurchases;
    int order = ByVatDate;
    QDate from, to; ///< a period of its own; null: that of work
};

/// The entries of the current firm from one day to another, in the order in which the book lists them. Texts stand as
/// they were typed, and `lines` is not reckoned yet.
std::vector<BookEntry> readBook(Book book, QDate from, QDate to, const RegisterOptions &options = {});
