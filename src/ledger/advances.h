#pragma once

#include "ledger/currententry.h"

/// Advance invoices, in the window where the user chooses the final invoice that settles them.
void bindAdvances(QzTable &tblZaliczkaKsg);

/// After that entry was stored or deleted: where a final invoice takes off an advance as it was before, its user is
/// asked whether it shall follow.
void offerToFollowAdvance(int entry);

bool hasUntaxedPosition(int entry); ///< one without VAT

void openAdvancesOf(int finalInvoice); ///< it goes, or is no longer their final one

/// Inside the write of an entry: advances and their final invoice have one contractor. When either gets another one, or
/// is no longer what it was, they are open again.
void releaseAdvances(const CurrentEntry &entry);
