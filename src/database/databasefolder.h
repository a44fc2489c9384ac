#pragma once

#include "base/errors.h"

// A database is a folder with the tables. Its BIN/program.ini names the program and version that used it last; without
// that file neither is told.

extern const QString ProgramName; ///< "Lidvar"
extern const QString ProgramVersion; ///< "3.08"

struct DatabaseKind {
    QString program; ///< "program nieznany" when it is not told
    QString version; ///< "wersja nieznana"
};
DatabaseKind databaseKindOf(const QString &folder); ///< both empty when the folder holds no database
void WriteDatabaseKind(); ///< of this program, into the open database

enum class Report {
    Quietly, ///< a kind or version that is not told passes
    ToUser, ///< … is asked about, and what is wrong is shown or thrown
};
struct NoDatabase : Error {
    using Error::Error;
};
/// Whether the folder holds a database that this program and version can open. `ToUser` throws `NoDatabase`.
bool ValidateDatabaseDir(const QString &folder, Report report);

/// Throws what is wrong when the folder is a database of this program and version by its program.ini, but the file of
/// its general tables is missing or can't be opened.
void checkGeneralTables(const QString &folder);

bool isFolderFree(const QString &folder); ///< missing or empty: a database can be made there
/// Makes a new database in an empty or missing folder, with the rows that the program looks for by name and the user
/// ADMIN, who has no password. A failure leaves nothing behind.
void createDatabase(const QString &folder);
