#include "engine/columnsearch.h"

#include "engine/database_p.h"
#include "engine/lookups.h"
#include "engine/readtogether.h"
#include "engine/table.h"
#include "engine/values.h"

/// The stored column behind the field; null for one that has none.
static const Field *columnOf(const Table &table, const Field &field)
{
    if (field.kind() == Field::Kind::Data)
        return &field;
    if (field.kind() != Field::Kind::Lookup || field.lookupDataset)
        return nullptr;
    const Field *key = table.findField(field.lookup.key);
    return key && key->kind() == Field::Kind::Data && isIntegral(key->type()) ? key : nullptr;
}

std::optional<QSet<int>> keysWhere(const Table &table, const Field &field,
                                   const std::function<bool(const QVariant &value)> &matches)
{
    constexpr int cheaperThanOneByOne = 4; // times
    const Field *stored = columnOf(table, field);
    if (!stored || table.isEditing() || table.databaseName().isEmpty())
        return {};
    Database &database = table.database();
    const ReadTogether together(database);
    const QString key = quotedName(table.keyName());
    const QString rows = database.schema(table.databaseName()) + u'.' + quotedName(table.tableName());
    if (table.recordCount()
        < database.value(QStringLiteral("SELECT max(%1) FROM %2").arg(key, rows)).toInt() / cheaperThanOneByOne)
        return {};

    Statement column(database, QStringLiteral("SELECT %1,%2 FROM %3").arg(key, quotedName(stored->name()), rows));
    QSet<int> found;
    if (stored == &field) {
        while (column.step())
            if (matches(column.value(1, field.type())))
                found.insert(int(column.integer(0)));
        return found;
    }
    QHash<int, QList<int>> keysOf; // by what they look up; 0: nothing
    while (column.step())
        keysOf[int(column.integer(1))].append(int(column.integer(0)));
    const QHash<int, QVariant> texts =
        lookUpAll(database, table.databaseName(), field.lookup, QSet<int>(keysOf.keyBegin(), keysOf.keyEnd()));
    for (const auto &[lookedUp, keys] : keysOf.asKeyValueRange())
        if (matches(texts.value(lookedUp)))
            found += QSet<int>(keys.begin(), keys.end());
    return found;
}
