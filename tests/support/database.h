#pragma once

#include "engine/database.h"
#include <QTemporaryDir>

/// Makes a database with firm 1 in an empty folder, within milliseconds.
void makeDatabase(const QString &folder);

/// A fresh database in a temporary folder, or on a server (`areTestsOnServer`), with a firm in DANE.1 that is the
/// current one. It goes with its object.
class TestDatabase {
public:
    TestDatabase();
    ~TestDatabase();
    TestDatabase(const TestDatabase &) = delete;
    TestDatabase &operator=(const TestDatabase &) = delete;

    Database &operator*() const { return *m_database; }
    Database *operator->() const { return m_database.get(); }
    operator Database &() const { return *m_database; }

    QString root() const { return m_root; }
    QString firmFolder(int firm = 1) const { return m_root + QStringLiteral("/DANE.") + QString::number(firm); }
    void close() { m_database.reset(); } ///< for work on its files, and before another process begins
    void reopen(); ///< as the next start of the program

private:
    QTemporaryDir m_folder;
    QString m_root; ///< that folder, or a database on the test server
    std::unique_ptr<Database> m_database;
};
