#include "ledger/detailsbefore.h"

#include "core/opendatabase.h"
#include "core/qztable.h"
#include "engine/catalogue.h"

/// Highlights are the users' own, and change without an edit.
static const QStringList notRestored{"@P", "@PS"};

static QList<ColumnValues> rowsOf(const QString &table, int entry, QStringList leftOut)
{
    leftOut += notRestored;
    QStringList columns, quoted;
    for (const ColumnDef &column : Catalogue::instance().find(table)->columns)
        if (!leftOut.contains(column.name)) {
            columns << column.name;
            quoted << quotedName(column.name);
        }
    QList<ColumnValues> rows;
    for (const QVariantList &values : database().select("SELECT " + quoted.join(',') + " FROM firm." + quotedName(table)
                                                            + R"( WHERE "@IKsiega"=?1 ORDER BY "@I")",
                                                        {entry})) {
        ColumnValues &row = rows.emplaceBack();
        for (qsizetype i = 0; i < columns.size(); ++i)
            row.emplaceBack(columns[i], values[i]);
    }
    return rows;
}

DetailsBefore::DetailsBefore(int entry)
    : m_entry(entry), m_positions(rowsOf("KSIEGPOZ", entry, {})),
      m_vatRows(rowsOf("KSIEGVAT", entry, {"@I", "@IKsiega", "@F7", "@F6", "@F7DataCzas", "@F6DataCzas"}))
{
}

void DetailsBefore::restore() const
{
    QzTable positions("KSIEGPOZ"); // counts the uses of contracts and branches
    positions.setSqlLayer("entry", R"("@IKsiega"=?)", {m_entry});
    positions.open();
    const SilentMeanwhile quiet(positions);
    const auto keyOf = [](const ColumnValues &row) { return row.first().second.toInt(); };
    const auto isThere = [&](const ColumnValues &row) { return positions.locate("@I", {keyOf(row)}); };
    // A key is never given twice. Where one is gone all are written anew, and keep their order.
    if (positions.recordCount() != m_positions.size() || !std::ranges::all_of(m_positions, isThere))
        while (!positions.isEmpty())
            positions.remove();
    for (const ColumnValues &row : m_positions) {
        isThere(row) ? positions.edit() : positions.append();
        for (const auto &[column, value] : row.mid(1))
            if (Field &field = positions[column]; field.value() != value)
                field.setValue(value);
        positions.post();
    }
    StoreDetailRows("KSIEGVAT", "@IKsiega", m_entry, m_vatRows);
}
