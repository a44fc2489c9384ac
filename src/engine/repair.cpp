#include "engine/repair.h"

#include "engine/database_p.h"
#include "engine/fileconnection.h"
#include "engine/table.h"

void packFolder(Database &database, const QString &folder)
{
    const AloneInDatabase alone(database);
    if (database.inTransaction())
        throw Error(QStringLiteral("Nie można pakować plików w trakcie zapisu danych."));
    database.schema(folder); // throws when there is none
    // On a connection of its own: ours keeps what is temporary in memory, and this needs as much as the whole file.
    FileConnection(databaseFile(folder)).exec("VACUUM");
}

QStringList addMissingTables(Database &database, const QString &folder)
{
    const AloneInDatabase alone(database);
    const QString schema = database.schema(folder);
    Transaction together(database, folder);
    const QStringList added = database.d().addTables(schema);
    together.commit();
    return added;
}

/// An index that would hold one value twice can't be made; the table works without it.
static void ignoringDoubles(const std::function<void()> &work)
{
    try {
        work();
    } catch (const Error &error) {
        if (error.kind != ErrorKind::KeyViolation)
            throw;
    }
}

static void makeIndexesAnew(Database &database, const Table &table, const QString &schema)
{
    for (const IndexDef &index : table.indexes()) {
        if (index.name.isEmpty()) // the order of entry is the table itself
            continue;
        ignoringDoubles([&] {
            database.exec(createIndexSql(schema, table.tableName(), index)); // unless it is there
            database.exec(
                QStringLiteral("REINDEX %1.%2").arg(schema, quotedName(table.tableName() + u'.' + index.name)));
        });
    }
}

static void liftKeyCounter(Database &database, const QString &schema, const QString &table)
{
    const qint64 greatest =
        database.value(QStringLiteral("SELECT max(rowid) FROM %1.%2").arg(schema, quotedName(table))).toLongLong();
    if (greatest <= database.d().greatestKey(schema, table))
        return;
    database.exec(QStringLiteral("DELETE FROM %1.sqlite_sequence WHERE name=?1").arg(schema), {table});
    database.exec(QStringLiteral("INSERT INTO %1.sqlite_sequence(name,seq) VALUES(?1,?2)").arg(schema),
                  {table, greatest});
}

void verifyTable(Database &database, const QString &folder, const QString &table)
{
    const AloneInDatabase alone(database);
    const QString schema = database.schema(folder);
    Table checked(database, table);
    checked.setDatabaseName(folder);
    const QString name = checked.tableName();
    try {
        Transaction together(database, folder);
        makeIndexesAnew(database, checked, schema);
        const QString check = QStringLiteral("PRAGMA %1.integrity_check(%2)").arg(schema, quotedName(name));
        if (const QString fault = database.value(check).toString(); fault != QLatin1String("ok"))
            throwSqlError(SQLITE_CORRUPT, fault, databaseFile(folder));
        liftKeyCounter(database, schema, name);
        together.commit();
    } catch (Error &error) {
        error.table = name;
        throw;
    }
}
