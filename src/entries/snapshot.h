#pragma once

#include "core/detailrows.h"
#include "entries/vatrows.h"
#include "payments/payments.h"

/// The details of a stored entry as its edit found them. They are stored while they are typed, and go back when the
/// edit is given up.
struct DetailsBefore {
    QList<ColumnValues> positions, vatRows;
    Payments payments;
    ColumnValues following; ///< of the entry itself: what others may have reckoned since from what was half typed

    void read(int entry); ///< positions and VAT rows
    std::vector<VatRow> registerRows() const; ///< the VAT rows, without corrections of bad debts
    bool hasPositionsOf(int entry) const; ///< they are still, or again, what the entry has
    void restore(int entry) const; ///< the same; to be called in the transaction that restores the entry

    /// All of them, with their columns by name: a later program understands it. To be called before the entry is stored.
    QByteArray toBytes(int entry) const;
    static DetailsBefore fromBytes(const QByteArray &bytes); ///< throws when they can't be read
};
