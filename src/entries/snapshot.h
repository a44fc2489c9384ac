#pragma once

#include "core/detailrows.h"
#include "entries/vatrows.h"
#include "payments/payments.h"

/// The details of a stored entry as its edit found them. They are stored while they are typed, and go back when the
/// edit is given up.
struct DetailsBefore {
    QList<ColumnValues> positions, vatRows;
    Payments payments;

    void read(int entry); ///< positions and VAT rows
    std::vector<VatRow> registerRows() const; ///< the VAT rows, without corrections of bad debts
    bool hasPositionsOf(int entry) const; ///< they are still, or again, what the entry has
    void restore(int entry) const; ///< the same; to be called in the transaction that restores the entry
};

// While a correction is typed the file keeps what was there before it, so that it goes back after a crash too. To be
// called in the transaction that changes the details.
void noteCorrection(int entry, const DetailsBefore &before); ///< unless it is noted already
DetailsBefore notedBefore(int entry); ///< throws when it can't be read
bool isCorrectionNoted(int entry);
void forgetCorrection(int entry);
