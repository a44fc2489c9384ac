/*
 * Answers questions about firms' folders and changes them through the database and its store; only
 * `firmFoldersIn` looks at the disk itself. Renaming and removing don't ask here whether somebody
 * works in the folder, so `releaseFirmFolder` has to succeed first.
 */
#include "engine/firmfolder.h"

#include "engine/database_p.h"
#include <QDir>

QStringList firmFoldersIn(const QString &root)
{
    // Takes all after the first dot: DANE.12 gives 12, while DANE.old and DANE.1.bak give 0 and
    // are left out. Sorting by it puts DANE.2 before DANE.10.
    const auto number = [](const QString &folder) { return QFileInfo(folder).completeSuffix().toInt(); };
    QStringList folders;
    for (const QFileInfo &folder : QDir(cleanFolder(root)).entryInfoList({"DANE.*"}, QDir::Dirs))
        if (number(folder.fileName()) > 0)
            folders << folder.filePath();
    std::ranges::sort(folders, {}, number);
    return folders;
}

QStringList firmFolders(Database &database)
{
    return database.d().store->firmFolders();
}

bool firmFolderExists(Database &database, const QString &folder)
{
    return database.d().store->exists(folder);
}

bool hasTables(Database &database, const QString &folder)
{
    return database.d().store->hasTables(cleanFolder(folder));
}

void prepareFirmFolder(Database &database, const QString &folder)
{
    const QString path = cleanFolder(folder);
    if (database.d().find(path))
        return;
    database.d().attachOther(path, true);
}

void releaseFirmFolder(Database &database, const QString &folder)
{
    const QString path = cleanFolder(folder);
    const auto *own = database.d().find(path);
    if (own && (own->tables > 0 || path == database.firmFolder()))
        throw SystemError(ErrorKind::TableBusy, QStringLiteral("Table is busy\r\nFile: ") + own->stored->place());
    if (own)
        database.d().detach(QString(own->schema));
    // Without tables there are no table locks to ask about.
    if (!database.d().store->hasTables(path))
        return;
    if (const int other = database.d().store->locks(path)->holder(Locks::table({})))
        throwLocked(database, ErrorKind::TableBusy, QStringLiteral("Table is busy."), path, other);
}

void renameFirmFolder(Database &database, const QString &folder, const QString &to)
{
    database.d().store->rename(folder, to);
}

void removeFirmFolder(Database &database, const QString &folder)
{
    if (firmFolderExists(database, folder))
        database.d().store->remove(folder);
}

qint64 kilobytesKept(Database &database, const QString &folder)
{
    // SQLite gives a cache size in kibibytes as a negative number, so -2000 becomes 2000; a
    // positive one would count pages.
    return -database.value(QStringLiteral("PRAGMA %1.cache_size").arg(database.schema(folder))).toLongLong();
}
