#pragma once

#include "contractors/payments.h"
#include "core/detailrows.h"
#include "ledger/vatrows.h"

/// The details of a stored entry as its edit found them. They are stored while they are typed, and go back when the
/// edit is given up.
struct DetailsBefore {
    QList<ColumnValues> positions, vatRows;
    Payments payments;

    void read(int entry); ///< positions and VAT rows
    std::vector<VatRow> registerRows() const; ///< the VAT rows, without corrections of bad debts
    void restore(int entry) const; ///< the same; to be called in the transaction that restores the entry

    /// All of them, with their columns by name: a later program understands it.
    QByteArray toBytes() const;
    static std::optional<DetailsBefore> fromBytes(const QByteArray &bytes); ///< nothing when it can't read them
};
