#pragma once

#include "core/session.h"
#include "support/database.h"
#include "support/server.h"
#include "support/uncounted.h"

/// A new database in a temporary folder, open for the program, with firm 1 and user 1 at work. It ends with the test.
class OpenDatabase {
public:
    OpenDatabase()
    {
        if (!areTestsOnServer())
            makeDatabase(m_folder.path());
        openDatabase(m_root);
        database().setDurable(false);
        session().databaseFolder = m_root;
        setFirm(1);
        setUser(1);
    }
    ~OpenDatabase()
    {
        closeDatabase();
        session().clear();
        if (areTestsOnServer())
            TestServer::instance().drop(m_root);
    }
    OpenDatabase(const OpenDatabase &) = delete;
    OpenDatabase &operator=(const OpenDatabase &) = delete;

    QString folder() const { return m_folder.path(); } ///< for files of the test; the tables can lie elsewhere
    void setFirm(int number)
    {
        const QString firmFolder = m_root + "/DANE." + QString::number(number);
        openFirm(firmFolder);
        session().setFirm({number, "FIRMA " + QString::number(number), firmFolder});
    }
    static void setUser(int number, bool administrator = false)
    {
        User user;
        user.number = number;
        user.name = "USER" + QString::number(number);
        user.administrator = administrator;
        session().setUser(user);
    }

private:
    QTemporaryDir m_folder;
    const QString m_root = areTestsOnServer() ? TestServer::instance().newBooks() : m_folder.path();
};
