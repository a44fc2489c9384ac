#pragma once

#include "engine/catalogue.h"
#include "engine/store.h"

// What tables a folder has, wherever it lies.

/// CREATE for those that every folder has beside the catalogue's: what the program remembers about their rows.
QStringList programTables(const QString &schema);
/// For a folder of an earlier program, which noted in three tables what was half typed.
QStringList gatherNotes(const QString &schema);
/// The catalogue's, also those of either folder.
QList<const TableDef *> tablesOf(Folder folder);

/// Of the tables as this program declares them.
TablesVersion declaredVersion();
/// Notes in a file by which declarations its tables were made: its head tells the size, also to earlier programs.
QStringList versionSql(const QString &schema, TablesVersion version);
QString programTooOld(); ///< names this program to the user of one who has to update it

/// Whether a database, or a folder of it, lies on a server: then its name is none on a disk.
bool isServerPlace(const QString &path);
