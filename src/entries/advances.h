#pragma once

#include <QString>

class QzTable;

/// Advance invoices, in the window where the user chooses the final invoice that settles them. Both are typed with
/// their own amounts: settling only links them, and the VAT of each counts as that of any document (data/vatmodes.h).
void bindAdvances(QzTable &tblZaliczkaKsg);

/// Whether an entry of that ledger is an advance that waits for its final invoice, for SQL. One that was given back, by
/// a credit note of the same kind, doesn't.
QString isOpenAdvance(const QString &entry, const QString &ledger = R"(firm."KSIEGA")");

void openAdvancesOf(int deletedInvoice); ///< that it settled
