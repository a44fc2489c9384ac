#pragma once

#include <QByteArray>
#include <QString>

// The files of a folder that has tables. Who opens one in any other way than the engine, and closes it, drops the locks
// that this program holds on it.

QString databaseFile(const QString &folder); ///< the tables
QString lockFileOf(const QString &folder); ///< who works in them: see `LockFile`, `WritingTurn`
QString keysFileOf(const QString &folder); ///< the last key of each: see `KeyCounters`
QString seatsFileOf(const QString &installationFolder); ///< who has the database open: see `Seats`

/// Reads any file of a folder; the one with its tables as it is at one moment, byte for byte, also when it is damaged.
QByteArray readFileOfFolder(const QString &file);

/// Before SQLite opens the file: it would follow a link, and make a new one with the system's rights in place of the
/// folder's. `name` is what its user calls it.
void claimDatabaseFile(const QString &file, const QString &name, bool create);
