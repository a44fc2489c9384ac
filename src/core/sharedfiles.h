#pragma once

#include "base/inistore.h"
#include <QByteArray>
#include <QStringList>

// The small files that a database keeps beside its tables: settings, layouts, pictures, logs. All who work on it share
// them. They are called by name, in any case, and nobody else has to know where they lie. Masks are as "*.mkl".

bool hasSharedFile(const QString &name); ///< false while no database is open
/// On a server, where any tool can write, none that an archive or a folder would have to call otherwise: it would take
/// the place of another one there.
QStringList sharedFiles(const QString &mask);
QByteArray readSharedFile(const QString &name);
void replaceSharedFile(const QString &name, QByteArrayView contents); ///< whole or not at all
void appendToSharedFile(const QString &name, QByteArrayView contents); ///< in one piece, whoever else writes
void deleteSharedFile(const QString &name); ///< throws when it stays
void deleteSharedFiles(const QString &mask); ///< throws when one stays

IniStore sharedIni(const QString &name); ///< closed while no database is open

/// Between all who share the files; free again when its holder ends, however that happens. No file of this name is made
/// or needed for it.
using SharedLock = std::shared_ptr<void>;
SharedLock tryLockShared(const QString &name); ///< nothing when another one holds it
bool isSharedLockHeld(const QString &name);
void keepSharedLocks(); ///< now and then: takes them again after a server was restarted, and never waits
QStringList heldSharedLocks(const QString &mask); ///< those that can't be asked about included

bool isDatabaseOnServer(); ///< then no disk has the session's folder, and whoever needs files there refuses
QString folderForFiles(); ///< where files for the user are proposed: beside the database, or in his documents

/// For what only takes a path, as another program does; empty when there is no such file.
QString sharedFileOnDisk(const QString &name);
