#pragma once

#include "engine/database.h"

/// While it lives, a table of the current firm, or of that folder, refuses to be written to, as on a full disk: an
/// error comes in the middle of what a test does. `event` is SQL's: INSERT, or UPDATE OF "Data".
class RefusingTable {
public:
    RefusingTable(Database &database, const QString &table, const QString &event, const QString &folder = {});
    ~RefusingTable();
    RefusingTable(const RefusingTable &) = delete;
    RefusingTable &operator=(const RefusingTable &) = delete;

private:
    void run(const QString &onFiles, const QString &onServer);

    Database &m_database;
    QString m_folder;
};
