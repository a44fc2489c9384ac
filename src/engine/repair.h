#pragma once

#include "engine/database.h"

// The care for the file in which a folder keeps its tables. Nobody else may be at work in the database meanwhile:
// TableBusy names who is.

/// Gives the room of deleted rows back to the disk. Needs free room of the file's size for a while.
void packFolder(Database &database, const QString &folder);

/// Makes the declared tables that a folder lacks, empty; answers their names.
QStringList addMissingTables(Database &database, const QString &folder);

/// Makes a table's indexes anew, reads every row, and lifts the key counter above the greatest key. Throws Corrupt when
/// the file is damaged there; `rescueFolder` then saves the rest.
void verifyTable(Database &database, const QString &folder, const QString &table);

struct Rescue {
    bool readable = true; ///< false: nothing could be saved; the tables are made anew, empty, at the next opening
    QStringList damaged; ///< tables that lost rows
    QString kept; ///< the damaged file, for those who may know more
};

/// Builds a damaged file anew from every row that can still be read. It also helps where the database can't be opened
/// any more; let nobody have it open then.
Rescue rescueFolder(const QString &folder);
