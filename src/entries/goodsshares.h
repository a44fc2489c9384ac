#pragma once

#include "base/currency.h"
#include "data/codes.h"
#include <QDate>
#include <QHash>

/// How much of what was bought is goods for resale. A row of the VAT register sums up the positions of its entry that
/// are alike, and only these tell.
class GoodsShares {
public:
    GoodsShares(QDate from, QDate to); ///< of the rows whose VAT is settled in these days

    /// What a VAT row and its positions have in common, as it is stored.
    struct Group {
        int entry, rate, purpose, branch, eu;
        bool operator==(const Group &) const = default;
        friend size_t qHash(const Group &g, size_t seed = 0)
        {
            return qHashMulti(seed, g.entry, g.rate, g.purpose, g.branch, g.eu);
        }
    };
    struct Net {
        Currency goods, fixedAssets, all;
    };
    /// All 0 for a row without positions.
    Net of(const Group &group) const { return m_net.value(group); }

private:
    QHash<Group, Net> m_net;
};

/// For SQL: the mark "UE" of a row, which tells those of an acquisition from the EU apart and no others. `row` and
/// `entry` are the names of KSIEGVAT or KSIEGPOZ, and KSIEGA.
QString euGroupOf(const QString &row, const QString &entry);
