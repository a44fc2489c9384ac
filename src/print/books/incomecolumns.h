#pragma once

#include "print/books/entries.h"
#include "print/html.h"

/// An amount column of the ledger or the revenue register, in the pages and in the monthly summary.
struct IncomeColumn {
    QList<int> sums; ///< what it adds up
    const char *css; ///< its lines
    Html heading;
    Html group = {}; ///< over it, with its neighbours

    Currency of(const BookSums &sums) const;
};

/// The ledger's columns from number 7 on. Until 2006 one of them held advertising within its limit.
QList<IncomeColumn> ledgerColumns(int year);
bool hasAdvertisingColumn(int year);
Currency ledgerIncome(const BookSums &sums); ///< revenue less all costs, as summaries show it since 2007
QList<IncomeColumn> revenueRegisterColumns();
