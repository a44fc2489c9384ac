/*
 * Opens the books of a server database as a chosen user and can end the program's connections from
 * the server's side. Each test gets books of its own, which are dropped afterwards.
 */
#pragma once

#include "engine/server/serverconnection.h"
#include "support/booksfixture.h"

/// Books of an office, whose line to the server breaks while somebody types.
class CutOff : public testing::Test {
protected:
    ~CutOff() override
    {
        // Our own connection is closed before the books are dropped.
        closeDatabase();
        session().clear();
        workOnServerAs(root, "");
        TestServer::instance().drop(root);
    }
    void openBooksAs(int user) const
    {
        workOnServerAs(root, "");
        OpenDatabase::setUser(user);
        openDatabase(root);
        openFirm(root + "/DANE.1");
        session().setFirm({1, "FIRMA", root + "/DANE.1"});
        workInMarch();
    }
    void breakOwnLine() const
    {
        ServerConnection line(*ServerAddress::fromRoot(root), serverLogon());
        // Waits up to 5000 ms for each connection to end, so that the test goes on with a broken
        // line. Other databases on the server are left alone.
        line.run("SELECT pg_terminate_backend(pid,5000) FROM pg_stat_activity"
                 " WHERE datname=current_database() AND application_name LIKE 'Lidvar %'");
    }

    ScriptedMessages messages;
    const QString root = TestServer::instance().newBooks();
};
