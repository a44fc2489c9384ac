#pragma once

#include <QDate>
#include <cstdlib>

class Row;

// What speaks against storing or deleting an entry, whoever does it. Its details are read from the file, where they are
// stored already. All throw.

void CheckOnlyStocktaking(QDate date, int entry); ///< a day has one
/// The net amount of a car may go to taxed or to mixed sales, not to both.
void CheckPurposes(int entry);
/// A correction for an unpaid purchase belongs to a later declaration than the VAT that it corrects.
void CheckBadDebtMonths(int entry);
/// An entry that assets, equipment or corrections name can't be deleted. `entry` is its row of KSIEGA.
void CheckUnlinked(const Row &entry);

/// The modes "inna data", for IN () in SQL: without that date ("Termin rozlicz. vat") VAT is in no declaration.
QString otherDateModes();

/// Dates of one document seldom lie more than half a year from each other: rather is one of them mistyped.
inline constexpr int farDays = 183;
inline bool isFarFrom(QDate entered, QDate date)
{
    return entered.isValid() && date.isValid() && std::abs(entered.daysTo(date)) > farDays;
}
