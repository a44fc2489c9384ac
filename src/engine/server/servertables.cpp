#include "engine/server/servertables.h"

#include "engine/database_p.h"
#include "engine/foldertables.h"
#include "engine/server/dialect.h"
#include "engine/server/serverconnection.h"
#include <QRegularExpression>

namespace {

const auto foundation = QStringLiteral(R"(
CREATE SCHEMA lidvar;
CREATE COLLATION lidvar.polish (provider=icu, locale='pl-u-kf-upper');
CREATE COLLATION lidvar.polish_names (provider=icu, locale='pl-u-ks-level2', deterministic=false);
CREATE TABLE lidvar.folders(
  name text PRIMARY KEY, number int GENERATED ALWAYS AS IDENTITY, version int NOT NULL);
-- Who has the database open. One whose connection is gone was killed at work.
CREATE TABLE lidvar.stations(process int PRIMARY KEY, since timestamptz NOT NULL);
CREATE FUNCTION lidvar.json_each(text) RETURNS TABLE(value int) LANGUAGE sql IMMUTABLE ROWS 100
  AS 'SELECT json_array_elements_text($1::json)::int';
-- Parts of dates in users' queries: YEAR, MONTH, DAY.
CREATE FUNCTION lidvar.strftime(form text, day text) RETURNS text LANGUAGE sql IMMUTABLE
  AS $$ SELECT replace(replace(replace(form,'%Y',substr(day,1,4)),'%m',substr(day,6,2)),'%d',substr(day,9,2)) $$;
-- So many keys in a row, all above the given one. When somebody else took one between them, the next ones are tried.
CREATE FUNCTION lidvar.next_keys(sequence regclass, count int, above bigint) RETURNS bigint LANGUAGE plpgsql AS $$
DECLARE
  first bigint;
  last bigint;
  next bigint;
BEGIN
  LOOP
    first := nextval(sequence);
    last := first;
    WHILE last < first + count - 1 LOOP
      next := nextval(sequence);
      EXIT WHEN next <> last + 1;
      last := next;
    END LOOP;
    IF last = first + count - 1 AND first > coalesce(above, 0) THEN
      RETURN first;
    END IF;
  END LOOP;
END $$;
)");

} // namespace

QString serverSchemaOf(const QString &folder)
{
    static const QRegularExpression firm(QStringLiteral("/DANE\\.(\\d{1,9})$"),
                                         QRegularExpression::CaseInsensitiveOption);
    if (folder.endsWith(QLatin1String("/BIN"), Qt::CaseInsensitive))
        return QStringLiteral("bin");
    const auto found = firm.match(folder);
    if (!found.hasMatch())
        throw Error(ErrorKind::FileError, QStringLiteral("Serwer nie zna takiego katalogu: ") + folder);
    return QStringLiteral("firm_") + found.captured(1);
}

Folder kindOfServerSchema(const QString &schema)
{
    return schema == QLatin1String("bin") ? Folder::Installation : Folder::Firm;
}

QStringList folderTables(const QString &schema, Folder folder)
{
    QStringList all = programTables(schema);
    for (const TableDef *table : tablesOf(folder)) {
        all.append(createTableSql(schema, *table));
        for (const IndexDef &index : table->indexes)
            all.append(createIndexSql(schema, table->name, index));
    }
    return all;
}

void makeServerFoundation(ServerConnection &line)
{
    line.execute(foundation);
}

bool hasServerFoundation(ServerConnection &line)
{
    return !line.value(QStringLiteral("SELECT to_regclass('lidvar.folders')::text")).isNull();
}

int serverFolderNumber(ServerConnection &line, const QString &schema)
{
    return line.value(QStringLiteral("SELECT number FROM lidvar.folders WHERE name=$1"), {schema}).toInt();
}

int serverFolderVersion(ServerConnection &line, const QString &schema)
{
    return line.value(QStringLiteral("SELECT version FROM lidvar.folders WHERE name=$1"), {schema}).toInt();
}

void makeServerTables(ServerConnection &line, const QString &schema)
{
    line.execute(QStringLiteral("BEGIN; LOCK TABLE lidvar.folders"));
    try {
        if (serverFolderVersion(line, schema) == 0) { // else somebody was quicker
            QStringList commands{QStringLiteral("CREATE SCHEMA ") + schema};
            for (const QString &sql : folderTables(QStringLiteral("new"), kindOfServerSchema(schema)))
                commands.append(serverSql(sql, {{QStringLiteral("new"), schema}}));
            commands.append(QStringLiteral("INSERT INTO lidvar.folders(name,version) VALUES('%1',%2)")
                                .arg(schema)
                                .arg(Catalogue::instance().schemaVersion()));
            line.execute(commands.join(QStringLiteral(";\n")));
        }
        line.execute(QStringLiteral("COMMIT"));
    } catch (...) {
        if (!line.isBroken())
            line.execute(QStringLiteral("ROLLBACK"));
        throw;
    }
}

QStringList olderTables(ServerConnection &line, const QString &schema, const QString &ours)
{
    // They may have been declared otherwise, and are made anew with what else is missing.
    for (const QVariant &index : line.run(QStringLiteral("SELECT indexname FROM pg_indexes WHERE schemaname=$1"
                                                         " AND indexname LIKE '%.%'"),
                                          {schema})
                                     .cells)
        line.execute(QStringLiteral("DROP INDEX IF EXISTS %1.%2").arg(schema, quotedName(index.toString())));
    QHash<QString, QStringList> columns;
    const StoreAnswer answer =
        line.run(QStringLiteral("SELECT c.relname, a.attname FROM pg_class c JOIN pg_attribute a ON a.attrelid=c.oid"
                                " WHERE c.relkind='r' AND c.relnamespace=$1::text::regnamespace AND a.attnum>0"
                                " AND NOT a.attisdropped"),
                 {schema});
    for (size_t i = 0; i < answer.cells.size(); i += 2)
        columns[answer.cells[i].toString()].append(answer.cells[i + 1].toString());
    QStringList all = programTables(ours);
    for (const TableDef *table : tablesOf(kindOfServerSchema(schema))) {
        TableDef older = *table;
        older.columns.removeIf([&](const ColumnDef &one) { return !columns[table->name].contains(one.name); });
        if (!older.columns.isEmpty())
            all.append(createTableSql(ours, older));
    }
    return all;
}
