#pragma once

#include "core/qztable.h"

/// What a private vehicle costs is booked by its trips, so an invoice among its own that is a cost in the ledger, too,
/// counts twice. They are one by number, day and amount: whoever lists it there need not name the seller.
QStringList InvoicesCountedTwice(const QString &folder, QDate from, QDate to, int vehicle = 0); ///< 0: of each
inline constexpr char invoicesCountTwice[] =
    "Te faktury są w ewidencji pojazdu i w kosztach księgi, więc liczą się dwa razy:";
/// How to mend it.
inline constexpr char eitherTripsOrLedger[] =
    "Koszty pojazdu prywatnego księguje się tylko dowodem z jego przejazdami. Zmień w księdze kolumnę tych wpisów na "
    "\"Z - tylko rej.VAT\" albo usuń je stamtąd.";

/// After a row of "FAKTSAM" or "KSIEGA" was stored.
void WarnOfInvoiceCountedTwice(const QzTable &stored);
