#pragma once

#include "contractors/payments.h"
#include "core/detailrows.h"

/// The positions and VAT rows of an entry as its edit found them. They are stored while they are typed, and go back
/// when the edit is given up.
class DetailsBefore {
public:
    DetailsBefore() = default;
    explicit DetailsBefore(int entry);

    void restore() const; ///< to be called in the transaction that restores the entry

private:
    int m_entry = 0;
    QList<ColumnValues> m_positions, m_vatRows;
};
