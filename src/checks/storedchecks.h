#pragma once

#include <QDate>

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
