#pragma once

#include <QStringList>

class Database;

// The folders of firms, DANE.<n>. Where the tables lie on a server these are names only: nobody may look for them on
// the disk.

QStringList firmFolders(Database &database); ///< of every firm that has one, open or not, the smallest number first
QStringList firmFoldersIn(const QString &root); ///< the same, of a database on the disk that may be damaged
bool firmFolderExists(Database &database, const QString &folder);
bool hasTables(Database &database, const QString &folder);

/// Makes the tables of a firm that was never current.
void prepareFirmFolder(Database &database, const QString &folder);

/// Lets a firm's tables go, so that its folder can be renamed or removed. Throws TableBusy, with the name of who works
/// there, while the firm is current or tables of it are open, here or in another program.
void releaseFirmFolder(Database &database, const QString &folder);
void renameFirmFolder(Database &database, const QString &folder, const QString &to); ///< with all that is in it
void removeFirmFolder(Database &database, const QString &folder); ///< the same; nothing happens when there is none

/// What the engine may keep in memory of a folder's tables.
qint64 kilobytesKept(Database &database, const QString &folder);
