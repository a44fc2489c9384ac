#pragma once

#include <QHash>
#include <QMap>

/// The rows that a query window highlights, in the order in which the user added them. A row is known by its "@I" and
/// its "High1", which is 0 where the query has no such column.
class HighlightedRows {
public:
    using Row = std::pair<int, int>;

    bool contains(const Row &row) const { return m_places.contains(row); }
    int count() const { return int(m_rows.size()); }
    QList<Row> rows() const { return m_rows.values(); }

    void add(const Row &row)
    {
        if (contains(row))
            return;
        m_places.insert(row, ++m_last);
        m_rows.insert(m_last, row);
    }
    void remove(const Row &row) { m_rows.remove(m_places.take(row)); }
    void clear() { *this = {}; }

private:
    QHash<Row, int> m_places;
    QMap<int, Row> m_rows; ///< by place
    int m_last = 0;
};
