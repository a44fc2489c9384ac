#pragma once

#include "engine/database.h"
#include "engine/files/locks.h"

// Tables of another database, which an older version of the program may have made, on their way into this one.

/// The file that holds a folder's tables, then the journal or log that a crash may have left beside it.
QStringList tableFilesOf(const QString &folder);

/// BIN or a firm's folder of another database. Nothing in it is ever written or made.
class ForeignFolder {
public:
    explicit ForeignFolder(const QString &folder);

    QString path() const { return m_folder; }
    bool hasTables() const;
    /// False while a program works there. After true none can begin for as long as this lives, where the folder has a
    /// lock that this user may take; so ask again when everything is read.
    bool lock();

    /// Copies the tables into an empty folder and checks them: throws Corrupt or NewerSchema. The copy is not upgraded
    /// when it is attached. Answers whether it is still to be brought into shape, table by table: always when its
    /// schema is an older one. It has no indexes then.
    bool copyTablesInto(const QString &folder, bool convert) const;

private:
    QString m_folder;
    LockFile m_lock;
    bool m_locked = false;
};

void dropTablesBut(Database &database, const QString &folder, const QStringList &wanted);

/// Gives a table of such a copy its indexes, when its columns are the declared ones and no rows collide on a unique
/// key. Otherwise answers false and leaves it for `rebuildTable`.
bool adoptTable(Database &database, const QString &folder, const QString &table);
