#pragma once

#include <QString>

/// What a payment was for, where only the bank's notes about its cash item tell it.
QString purposeIn(const QString &notes);

// Exchange differences of payment "p" of entry "k", for SQL.

/// The day to which it belongs: that of the payment, but not before the invoice is in the books, when the month of the
/// payment may be closed.
extern const QString DifferenceDay;
/// Without the part of VAT, which is neither revenue nor cost. What the firm lost is below 0. It needs no "k".
extern const QString BookedDifference;

/// Whether a row of PLATNOSC is what somebody paid for an interest note, for SQL: no instalment asks for that. The note
/// itself counts it, so that it is neither owed back nor pays anything else.
inline QString paysInterestNote(const QString &payment)
{
    return QString(
               R"((coalesce(%1."@IDoc",0)=0 AND coalesce(%1."@INotaOds",0)>0 AND %1."Data wyst.noty ods." IS NULL))")
        .arg(payment);
}
