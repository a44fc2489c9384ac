#pragma once

#include <QHash>
#include <algorithm>

/// The rows that a query window highlights, in the order in which the user added them. A row is known by its "@I" and
/// its "High1", which is 0 where the query has no such column.
class HighlightedRows {
public:
    using Row = std::pair<int, int>;

    bool contains(const Row &row) const { return m_places.contains(row); }
    int count() const { return int(m_places.size()); }
    QList<Row> rows() const
    {
        QList<Row> rows = m_places.keys();
        std::ranges::sort(rows, {}, [this](const Row &row) { return m_places.value(row); });
        return rows;
    }

    void add(const Row &row)
    {
        if (!contains(row))
            m_places.insert(row, ++m_last);
    }
    void remove(const Row &row) { m_places.remove(row); }
    void clear() { *this = {}; }

private:
    QHash<Row, int> m_places;
    int m_last = 0;
};
