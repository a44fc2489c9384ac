#pragma once

#include "engine/catalogue.h"

// What tables a folder has, wherever it lies.

/// CREATE for those that every folder has beside the catalogue's: what the program remembers about their rows.
QStringList programTables(const QString &schema);
/// The catalogue's, also those of either folder.
QList<const TableDef *> tablesOf(Folder folder);

/// Whether a database, or a folder of it, lies on a server: then its name is none on a disk.
bool isServerPlace(const QString &path);
