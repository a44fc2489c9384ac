#pragma once

#include "cash/itempayments.h"
#include "currencies/currencies.h"

/// What an item pays.
struct CashPayment {
    int payment = 0; ///< the instalment, by its key in PLATNOSC; 0: money that no document asked for
    Currency amount; ///< in the settlement currency; 0: all that the instalment asks for
    int side = 0; ///< without an instalment: 0 is received, 1 paid out
    QString text; ///< without an instalment: what for
    ColumnValues more; ///< other columns of its row in PLATNOSC
};

/// A cash item as values: what a statement, an automatic receipt or another module knows of it. The rest follows from
/// its report and contractor.
struct CashItemValues {
    int report = 0; ///< "@I" in KASA
    CashItemKind kind = CashItemKind::Receipt;
    QDateTime date; ///< null: now, or the nearest moment that the report covers
    int contractor = 0;
    int description = 0; ///< "@I" in KPOPIS
    QString text; ///< "Opis2"
    QString number; ///< of bank items and "Inny"; receipts and payouts of a cash desk get theirs
    bool isNumbered = false; ///< it has its number already: "@Nr" and "@Uklad" stand among `more`
    int settlementCurrency = 0; ///< 0: that of the report
    Currency rate; ///< 0: that of the day
    std::vector<CashPayment> payments;
    ColumnValues more; ///< other columns of KP, which may say more than follows: "Notatki", "KontoBankowe", "@F7" …
};

/// Stores items with their payments, and what follows for their reports and for the documents that are paid: all or
/// nothing. It asks nothing, may run inside a transaction, and throws for a closed report or period, a date outside the
/// report, an unknown rate, and a payment that somebody else has booked meanwhile. Answers the keys of the items.
///
///     bookCashItems({{.report = report, .contractor = 7, .payments = {{.payment = instalment}}}});
///
/// Many at once cost less: their reports are reckoned only once.
QList<int> bookCashItems(const std::vector<CashItemValues> &items);

/// The rate of an item on its day or, as the firm chose, on the day before; unknown when there is none. Quiet inside
/// a transaction.
GivenRate cashRate(const CashItem &currencies, QDate date, const RateLookup &how);
