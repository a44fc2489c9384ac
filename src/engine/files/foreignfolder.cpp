/*
 * Brings tables of another database over by way of a copy, so that the original stays as it is. A
 * caller locks the `ForeignFolder`, has its files copied byte for byte, and lets SQLite recover,
 * check and stamp the copy in one go. If the copy still needs converting, its indexes are gone,
 * and `adoptTable` then tries for each table whether new indexes are all that it lacks.
 * `dropTablesBut` removes the tables that aren't wanted.
 */
#include "engine/files/foreignfolder.h"

#include "base/filelock.h"
#include "base/files.h"
#include "base/systemreason.h"
#include "engine/database_p.h"
#include "engine/files/fileconnection.h"
#include "engine/files/tablefiles.h"
#include "engine/foldertables.h"
#include <QFileInfo>
#include <fcntl.h>
#include <sqlite3.h>

QStringList tableFilesOf(const QString &folder)
{
    const QString tables = databaseFile(folder);
    return {tables, tables + QStringLiteral("-journal"), tables + QStringLiteral("-wal"),
            tables + QStringLiteral("-shm")};
}

// `m_lock` is built from `m_folder`, so that member has to stay declared before it.
ForeignFolder::ForeignFolder(const QString &folder) : m_folder(cleanFolder(folder)), m_lock(lockFileOf(m_folder), 1)
{
}

bool ForeignFolder::hasTables() const
{
    return QFileInfo(findPath(databaseFile(m_folder))).isFile();
}

bool ForeignFolder::lock()
{
    const QString file = lockFileOf(m_folder);
    // Without a lock file there is nothing to take, and none is made, since nothing may be written
    // here. `m_locked` stays false then, so a later call looks again.
    if (m_locked || !QFileInfo(file).isFile())
        return true;
    m_locked = !FileLock::isHeld(file) && m_lock.lock(LockFile::table({}), LockFile::Exclusive) == 0;
    return m_locked;
}

/// Byte for byte: SQLite would take back what a crash left half written, and that is to happen in the copy.
static void copyBytes(const QString &from, const QString &to)
{
    const HeldFolder held = HeldFolder::around(to);
    QFile source(from);
    QFile copy(held.entry(QFileInfo(to).fileName()));
    if (const int opened = openOwnFile(from, O_RDONLY); // a folder that somebody sent can have a link there
        opened < 0 || !source.open(opened, QIODevice::ReadOnly, QFileDevice::AutoCloseHandle))
        throwSqlError(SQLITE_CANTOPEN, systemReason(), from);
    openOwnFile(copy, QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered);
    while (!source.atEnd()) {
        const QByteArray bytes = source.read(1 << 20);
        // Nothing read before the end means a failure; without this check the loop would never
        // finish.
        if (bytes.isEmpty())
            throwSqlError(SQLITE_IOERR, source.errorString(), from);
        if (copy.write(bytes) != bytes.size())
            throwSqlError(SQLITE_FULL, copy.errorString(), to);
    }
}

bool ForeignFolder::copyTablesInto(const QString &folder, bool convert) const
{
    ForceFolders(folder);
    // The journal and the log must come along under the names that SQLite expects beside the copy,
    // or it couldn't take back or complete what a crash left. Those that don't exist are passed
    // over.
    for (const QString &file : tableFilesOf(m_folder))
        if (QFileInfo(findPath(file)).isFile())
            copyBytes(findPath(file), folder + u'/' + QFileInfo(file).fileName());

    // Made beforehand with the original's path, as the user knows nothing of the copy.
    const Error damaged(ErrorKind::Corrupt, QStringLiteral("Uszkodzony zbiór ") + databaseFile(m_folder));
    try {
        FileConnection copy(databaseFile(folder));
        copy.setTemporary();
        const TablesVersion version = copy.version();
        if (version.size <= 0)
            throw damaged;
        checkVersion(version.size, databaseFile(m_folder));
        // Any difference in version forces a conversion, even when the caller didn't ask for one.
        convert |= version != declaredVersion();

        // One transaction, so the copy never carries the new version with only a part of the
        // changes.
        copy.exec(QStringLiteral("BEGIN"));
        copy.dropPrograms();
        if (convert)
            copy.dropIndexes();
        for (const QString &sql : gatherNotes(QStringLiteral("main")))
            copy.exec(sql);
        // Also set when the tables still have their old shape: attaching then upgrades nothing,
        // and only the answer of this method tells that work remains.
        copy.setVersion(declaredVersion());
        copy.exec(QStringLiteral("COMMIT"));
        if (!copy.isWhole())
            throw damaged;
    } catch (const Error &error) {
        // An index that doesn't match its table counts as damage too; other errors, such as a full
        // disk, pass unchanged.
        throw error.kind == ErrorKind::Corrupt || error.kind == ErrorKind::IndexOutOfDate ? damaged : error;
    }
    return convert;
}

void dropTablesBut(Database &database, const QString &folder, const QStringList &wanted)
{
    const QString schema = database.schema(folder);
    // In GLOB an underscore stands for itself, while in LIKE it would match any character.
    const QString users = QStringLiteral("SELECT name FROM %1.sqlite_schema WHERE type='table'"
                                         " AND name NOT GLOB 'sqlite_*' AND name NOT GLOB 'lidvar_*'");
    for (const QVariantList &row : database.select(users.arg(schema)))
        if (!wanted.contains(row.first().toString(), Qt::CaseInsensitive))
            database.exec(QStringLiteral("DROP TABLE %1.%2").arg(schema, quotedName(row.first().toString())));
}

/// What a CREATE TABLE says of its columns, whatever their order: those added later stand at the end.
static QStringList declarationsIn(const QString &sql)
{
    // From `CREATE TABLE t(b INT, a TEXT)` this takes `b INT, a TEXT`, and after sorting the list
    // is `a TEXT`, `b INT`. A comma inside a declaration splits it as well, which does no harm as
    // both sides are cut alike.
    QStringList columns = sql.section(u'(', 1).chopped(1).split(u',');
    for (QString &column : columns)
        column = column.trimmed();
    columns.sort();
    return columns;
}

bool adoptTable(Database &database, const QString &folder, const QString &table)
{
    // The table must be in the catalogue, for the result is used unchecked.
    const TableDef &declared = *Catalogue::instance().find(table);
    const QString schema = database.schema(folder);
    const QString found =
        database.value(QStringLiteral("SELECT sql FROM %1.sqlite_schema WHERE name=?1").arg(schema), {declared.name})
            .toString();
    // A table that isn't there gives an empty text without a bracket, and is answered with false
    // before anything is cut from it.
    if (!found.contains(u'(') || declarationsIn(found) != declarationsIn(createTableSql(schema, declared)))
        return false;
    try {
        // All indexes or none: a collision on a unique key leaves this block before the commit,
        // and the table goes to `rebuildTable` without half of its indexes.
        Transaction together(database, folder);
        for (const IndexDef &index : declared.indexes)
            database.exec(createIndexSql(schema, declared.name, index));
        together.commit();
        return true;
    } catch (const Error &error) {
        if (error.kind != ErrorKind::KeyViolation)
            throw;
        return false;
    }
}
