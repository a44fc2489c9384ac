#include "engine/server/serverupkeep.h"

#include "engine/database_p.h"
#include "engine/server/dialect.h"
#include "engine/server/serverfolder.h"
#include "engine/server/servertables.h"

ServerConnection &lineTo(const Database &database)
{
    return static_cast<ServerStore &>(*database.d().store).line();
}

void renewServerTable(Database &database, const QString &folder, const QString &table)
{
    ServerConnection &line = lineTo(database);
    const QString schema = serverSchemaOf(folder);
    line.execute(QStringLiteral("REINDEX TABLE %1.%2").arg(schema, quotedName(table)));
    Database::Private::Attached &attached = database.d().bySchema(database.schema(folder));
    attached.keyBlocks.remove(table);
    attached.keysAhead.remove(table);
    line.run(QStringLiteral("SELECT ") + nextKeysSql(schema, table, u"1"));
}

void packServerFolder(Database &database, const QString &folder)
{
    ServerConnection &line = lineTo(database);
    const QString schema = serverSchemaOf(folder);
    for (const QVariant &table :
         line.run(QStringLiteral("SELECT tablename FROM pg_tables WHERE schemaname=$1"), {schema}).cells)
        line.execute(QStringLiteral("VACUUM (ANALYZE) %1.%2").arg(schema, quotedName(table.toString())));
}

qint64 kilobytesOnServer(Database &database, const QString &folder, const QString &table)
{
    return lineTo(database)
        .value(QStringLiteral("SELECT pg_total_relation_size($1::text::regclass)/1024"),
               {serverSchemaOf(folder) + u'.' + quotedName(table)})
        .toLongLong();
}

void sendToServer(Database &database, const QByteArray &bytes)
{
    lineTo(database).run(QStringLiteral("SELECT length($1::bytea)"), {bytes});
}

QStringList serverLogins(Database &database)
{
    QStringList names;
    for (const QVariant &name : lineTo(database)
                                    .run(QStringLiteral("SELECT substr(rolname,length(current_database())+2)"
                                                        " FROM pg_roles WHERE rolcanlogin"
                                                        " AND starts_with(rolname::text,current_database()||'/')"))
                                    .cells)
        names.append(name.toString());
    return names;
}

bool hasServerLogins(Database &database)
{
    return !lineTo(database).value(QStringLiteral("SELECT to_regproc('logins.keep')::text")).isNull();
}

bool mayWrite(Database &database, const QString &folder)
{
    return !database.d().store->isServer()
        || static_cast<ServerFolder &>(*database.d().bySchema(database.schema(folder)).stored).mayWrite();
}

bool isOpenToUser(Database &database, const QString &folder)
{
    return !database.d().store->isServer()
        || lineTo(database)
               .value(QStringLiteral("SELECT (has_schema_privilege(to_regnamespace($1),'USAGE') IS NOT FALSE)::int"),
                      {serverSchemaOf(folder)})
               .toInt()
        != 0;
}

QSet<int> firmsClosedToUser(Database &database)
{
    QSet<int> numbers;
    if (database.d().store->isServer())
        for (const QVariant &number :
             lineTo(database)
                 .run(QStringLiteral(
                     "SELECT substr(name,6)::int FROM lidvar.folders"
                     " WHERE name ~ '^firm_[1-9][0-9]{0,7}$' AND NOT has_schema_privilege(name,'USAGE')"))
                 .cells)
            numbers.insert(number.toInt());
    return numbers;
}

QString whoHoldsUpAll(Database &database)
{
    if (!database.d().store->isServer())
        return {};
    try {
        return lineTo(database)
            .value(QStringLiteral("SELECT substr(usename,length(current_database())+2) FROM pg_locks l JOIN "
                                  "pg_stat_activity a USING (pid)"
                                  " WHERE granted AND pid<>pg_backend_pid()"
                                  " AND l.database=(SELECT oid FROM pg_database WHERE datname=current_database())"
                                  " AND (locktype='relation' AND mode IN "
                                  "('ShareLock','ShareRowExclusiveLock','ExclusiveLock','AccessExclusiveLock')"
                                  " OR locktype='advisory' AND (classid::bigint<<32|objid::bigint) IN"
                                  " (SELECT lidvar.lock_number(name,'committing') FROM lidvar.folders)) LIMIT 1"))
            .toString();
    } catch (const Error &) { // he holds up this question, too
        return {};
    }
}

bool mayChangeServerTables(Database &database)
{
    return lineTo(database).isAdministrator();
}
