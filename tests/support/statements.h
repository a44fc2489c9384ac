#pragma once

#include "engine/database_p.h"
#include <QStringList>
#include <sqlite3.h>

/// While it lives, lists the SQL that a database runs: for tests of how much is asked, where each question costs time.
class StatementsRun {
public:
    explicit StatementsRun(Database &database) : m_handle(database.d().connection.handle())
    {
        sqlite3_trace_v2(
            m_handle, SQLITE_TRACE_STMT,
            [](unsigned, void *list, void *, void *sql) {
                static_cast<QStringList *>(list)->append(QString::fromUtf8(static_cast<const char *>(sql)));
                return 0;
            },
            &texts);
    }
    ~StatementsRun() { sqlite3_trace_v2(m_handle, 0, nullptr, nullptr); }
    StatementsRun(const StatementsRun &) = delete;
    StatementsRun &operator=(const StatementsRun &) = delete;

    QStringList texts;

private:
    sqlite3 *m_handle;
};
