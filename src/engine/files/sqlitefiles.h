#pragma once

struct sqlite3;

/// How SQLite opens the files of our databases. They keep its write-ahead log: a commit waits once for the disk and for
/// no reader. What stands here is for folders in which several users may write, and for files that somebody sent: no
/// name in them leads SQLite to a file that isn't the database's own.
namespace SqliteFiles {

/// Every database that is opened later is opened so. Call it before; again does nothing.
void use();

/// Whether somebody has deleted this attached file's log while it was open: what is written there then is lost.
bool isLogLost(sqlite3 *handle, const char *schema);

} // namespace SqliteFiles
