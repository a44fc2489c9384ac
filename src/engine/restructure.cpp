#include "engine/restructure.h"

#include "base/polish.h"
#include "engine/database_p.h"

namespace {

/// A table that nobody has open, and the name by which SQL reaches it.
class ClosedTable {
public:
    ClosedTable(Database &database, const QString &folder, const QString &table)
        : m_database(database), m_folder(folder), m_name(tableNameOf(table)), m_schema(database.schema(folder)),
          m_lock(lockTable(database, folder, m_name, Locks::Exclusive)), m_together(database, folder)
    {
        if (!database.tableExists(folder, m_name))
            throw tableMissing(folder + u'/' + m_name);
    }
    void commit() { m_together.commit(); }

    /// ALTER TABLE <this table> `change`
    void alter(const QString &change)
    {
        m_database.exec(QStringLiteral("ALTER TABLE %1.%2 ").arg(m_schema, quotedName(m_name)) + change);
    }
    void exec(const QString &sql) { m_database.exec(sql.arg(m_schema, quotedName(m_name))); }

    /// The column as the file holds it; its name is empty when there is none.
    ColumnDef column(const QString &name) const
    {
        for (const ColumnDef &column : columnsInFile(m_database, m_schema, m_name))
            if (samePolishText(column.name, name))
                return column;
        return {};
    }

    /// Takes away the indexes in which a column stands, and answers them.
    QList<IndexDef> dropIndexesOn(const QString &column)
    {
        Table table(m_database, m_name);
        table.setDatabaseName(m_folder);
        QList<IndexDef> dropped = table.indexes();
        dropped.removeIf([&](const IndexDef &index) { return index.name.isEmpty() || !index.fields.contains(column); });
        for (const IndexDef &index : dropped)
            drop(index);
        return dropped;
    }
    void drop(const IndexDef &index)
    {
        m_database.exec(
            QStringLiteral("DROP INDEX IF EXISTS %1.%2").arg(m_schema, quotedName(m_name + u'.' + index.name)));
    }
    void addIndexes(const QList<IndexDef> &indexes)
    {
        for (const IndexDef &index : indexes)
            m_database.exec(createIndexSql(m_schema, m_name, index));
    }

private:
    Database &m_database;
    QString m_folder;
    QString m_name;
    QString m_schema;
    std::unique_ptr<Locks> m_lock;
    Transaction m_together;
};

/// For a required field that nobody gave a value.
QVariant leastValue(const Field &field, int &texts)
{
    if (field.isNumeric() || field.type() == FieldType::Boolean)
        return 0;
    return field.type() == FieldType::Text ? QVariant(QStringLiteral("NN") + QString::number(++texts)) : QVariant();
}

void copyField(Table &to, const Table &from, Field &field, const Field *old, const FieldRules &rules, int &texts)
{
    if (old && rules.convert)
        rules.convert(to, from, field, *old);
    else if (old)
        field = *old;
    else if (!(rules.fill && rules.fill(to, from, field)) && field.required && field.isNull())
        field.setValue(leastValue(field, texts));
}

void store(Table &to, const Table &from, const FieldRules &rules)
{
    try {
        to.post();
    } catch (const Error &error) {
        if (!rules.refused)
            throw;
        to.cancel();
        rules.refused(from, error);
    }
}

FieldRules &givenUpgradeRules()
{
    static FieldRules rules;
    return rules;
}

} // namespace

bool addColumn(Database &database, const QString &folder, const QString &table, const ColumnDef &column)
{
    ClosedTable closed(database, folder, table);
    if (!closed.column(column.name).name.isEmpty())
        return false;
    closed.alter(QStringLiteral("ADD COLUMN ") + columnSql(column, false));
    closed.commit();
    return true;
}

bool widenColumn(Database &database, const QString &folder, const QString &table, const QString &column, int size)
{
    ClosedTable closed(database, folder, table);
    ColumnDef wider = closed.column(column);
    if (wider.name.isEmpty())
        throw fieldMissing(table, column);
    if (wider.type != FieldType::Text || wider.size == 0 || wider.size >= size)
        return false;
    // SQLite can't change a column's type: another one takes its place.
    const QString name = wider.name;
    wider.name += u'~';
    wider.size = size;
    const QList<IndexDef> indexes = closed.dropIndexesOn(name);
    closed.alter(QStringLiteral("ADD COLUMN ") + columnSql(wider, false));
    closed.exec(QStringLiteral("UPDATE %1.%2 SET ") + quotedName(wider.name) + u'=' + quotedName(name));
    closed.alter(QStringLiteral("DROP COLUMN ") + quotedName(name));
    closed.alter(QStringLiteral("RENAME COLUMN %1 TO %2").arg(quotedName(wider.name), quotedName(name)));
    closed.addIndexes(indexes);
    closed.commit();
    return true;
}

void dropColumn(Database &database, const QString &folder, const QString &table, const QString &column)
{
    ClosedTable closed(database, folder, table);
    const QString name = closed.column(column).name;
    if (name.isEmpty())
        return;
    closed.dropIndexesOn(name);
    closed.alter(QStringLiteral("DROP COLUMN ") + quotedName(name));
    closed.commit();
}

void copyRows(Table &from, Table &to, const FieldRules &rules, const std::function<void(int row)> &step)
{
    struct Pair {
        Field *field;
        const Field *old;
    };
    const QString key = to.keyName();
    const Field *oldKey = from.findField(key);
    std::vector<Pair> pairs;
    for (const auto &field : to.fields())
        if (field->kind() == Field::Kind::Data && field->name() != key)
            pairs.push_back({field.get(), from.findField(field->name())});

    int texts = 0;
    Transaction together(to.database(), to.databaseName());
    for (from.first(); !from.eof(); from.next()) {
        if (oldKey)
            to.setNextKey(oldKey->asInteger());
        to.append();
        for (const auto &[field, old] : pairs)
            copyField(to, from, *field, old, rules, texts);
        store(to, from, rules);
        if (step)
            step(from.recNo());
    }
    together.commit();
}

void rebuildTable(Database &database, const QString &folder, const QString &table, const FieldRules &rules,
                  const std::function<void(int row)> &step)
{
    const TableDef *definition = Catalogue::instance().find(table);
    if (!definition)
        throw tableMissing(table);
    const QString schema = database.schema(folder);
    const QString oldName = definition->name + u'~';
    Transaction together(database, folder);
    {
        ClosedTable closed(database, folder, definition->name);
        for (const IndexDef &index : definition->indexes) // their names are wanted for the new table
            closed.drop(index);
        closed.alter(QStringLiteral("RENAME TO ") + quotedName(oldName));
        database.exec(createTableSql(schema, *definition));
        // No key is given again, not even that of a row deleted long ago.
        database.exec(
            QStringLiteral("INSERT INTO %1.sqlite_sequence SELECT ?1, seq FROM %1.sqlite_sequence WHERE name=?2")
                .arg(schema),
            {definition->name, oldName});
        for (const IndexDef &index : definition->indexes)
            if (index.unique) // the others are made faster at the end
                database.exec(createIndexSql(schema, definition->name, index));
        closed.commit();
    }
    {
        Table from(database, oldName);
        Table to(database, definition->name);
        for (Table *one : {&from, &to}) {
            one->setDatabaseName(folder);
            one->setExclusive(true);
            one->open();
        }
        copyRows(from, to, rules, step);
    }
    database.exec(QStringLiteral("DROP TABLE %1.%2").arg(schema, quotedName(oldName)));
    for (const IndexDef &index : definition->indexes)
        database.exec(createIndexSql(schema, definition->name, index));
    together.commit();
}

void replaceTable(Database &database, const QString &folder, const TableDef &table, int lastKey)
{
    const QString schema = database.schema(folder);
    Transaction together(database, folder);
    database.exec(QStringLiteral("DROP TABLE IF EXISTS %1.%2").arg(schema, quotedName(table.name)));
    database.exec(createTableSql(schema, table));
    if (lastKey > 0 && !table.key.isEmpty())
        database.exec(QStringLiteral("INSERT INTO %1.sqlite_sequence(name,seq) VALUES(?1,?2)").arg(schema),
                      {table.name, lastKey});
    together.commit();
}

void setUpgradeRules(FieldRules rules)
{
    givenUpgradeRules() = std::move(rules);
}

const FieldRules &upgradeRules()
{
    return givenUpgradeRules();
}
