#pragma once

#include "engine/query.h"
#include <chrono>

// SELECTs that a user writes himself. They see all rows of all firms, so they are for administrators only, whose rights
// can't be limited. They change nothing and never reach the users' passwords.

bool mayUseSql();
void checkMayUseSql(); ///< throws for all others

struct UserSqlRun {
    int sortColumn = 0; ///< from 1, in place of the statement's own order
    bool descending = false;
    int mostRows = 200'000;
    std::chrono::milliseconds mostTime{15'000}; ///< others wait 20 seconds to write
};

/// Opens `query`, of the program's own dialect, on a SELECT in the users' dialect. What is refused or fails throws a
/// text for the user and leaves the query closed; so do too many rows, which are never cut off silently.
void openUserSql(Query &query, const QString &sql, const UserSqlRun &run = {});

// Those that were saved under a name, for all firms. They lie among the statements, under an owner of their own.

QStringList savedSqlNames(); ///< in Polish order
QString savedSql(const QString &name); ///< "" when there is none
void saveSql(const QString &name, const QString &sql); ///< in place of one with that name
void deleteSavedSql(const QString &name);
