#pragma once

#include "contractors/payments.h"
#include "core/detailrows.h"
#include <QDataStream>

/// The positions and VAT rows of an entry as its edit found them. They are stored while they are typed, and go back
/// when the edit is given up.
class DetailsBefore {
public:
    DetailsBefore() = default;
    explicit DetailsBefore(int entry);

    void restore() const; ///< to be called in the transaction that restores the entry

    friend QDataStream &operator<<(QDataStream &out, const DetailsBefore &details)
    {
        return out << details.m_entry << details.m_positions << details.m_vatRows;
    }
    friend QDataStream &operator>>(QDataStream &in, DetailsBefore &details)
    {
        return in >> details.m_entry >> details.m_positions >> details.m_vatRows;
    }

private:
    int m_entry = 0;
    QList<ColumnValues> m_positions, m_vatRows;
};
