/*
 * Lets several users work one after another on the same server database within one test. Each
 * `enter` first ends the work of the user before, then opens the database and its firm anew.
 */
#pragma once

#include "core/datamodule.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "support/server.h"

/// Firm 1 on an office's server, where ADMIN and others work in turn. It ends with the test.
class FirmOnServer {
public:
    FirmOnServer() = default;
    ~FirmOnServer()
    {
        leave("");
        TestServer::instance().drop(m_root);
    }
    FirmOnServer(const FirmOnServer &) = delete;
    FirmOnServer &operator=(const FirmOnServer &) = delete;

    void enter(const QString &user) const
    {
        // Tables close before their database, and the user changes only when no connection is
        // left.
        leave(user);
        openDatabase(m_root);
        session().databaseFolder = m_root;
        openFirm(m_root + "/DANE.1");
        session().setFirm({1, "FIRMA 1", m_root + "/DANE.1"});
    }

private:
    void leave(const QString &next) const
    {
        DataModules::closeAllTables();
        closeDatabase();
        workOnServerAs(m_root, next);
    }

    const QString m_root = TestServer::instance().newOffice("PIERWSZE1");
};
