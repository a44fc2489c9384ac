#pragma once

#include "engine/database.h"

// The tables of a folder as one file, for archives. Copies are made through the engine: whoever opened the file in
// another way would drop the locks that this process holds on it.

/// Writes a folder's tables, as they are at one moment, into a new file. Others go on working.
void copyTablesTo(Database &database, const QString &folder, const QString &file);

/// Gives a folder that has no tables yet a copy of another one's.
void startWithTablesOf(Database &database, const QString &model, const QString &folder);

/// Puts the tables of such a file into the place of a folder's own, all or nothing; those of an older version are
/// brought up to date. Keys given in the meantime are not given again. Nobody else may be at work in the database.
void takeTablesFrom(Database &database, const QString &folder, const QString &file);

/// A number that the installation's tables carry. Written in a transaction, it tells after a crash whether that one was
/// kept.
int markOf(Database &database);
void setMark(Database &database, int mark);
