#include "engine/database.h"
#include "engine/server/serverconnection.h"
#include "support/server.h"
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// What `lidvar-server` does with the copies of an office's books.

namespace {

class Copies : public testing::Test {
protected:
    Copies()
    {
        // In place of what only root and Debian's own servers have.
        addTool("id", "echo 0");
        addTool("pg_lsclusters", "echo 15 main " + QString::number(server.port) + " online");
        addTool("setpriv", R"(while [[ $1 == --* ]]; do shift; done; exec "$@")");
    }
    void addTool(const QString &name, const QString &command) const
    {
        QFile tool(tools.filePath(name));
        ASSERT_TRUE(tool.open(QIODevice::WriteOnly));
        tool.write("#!/usr/bin/env bash\n" + command.toUtf8() + '\n');
        tool.setPermissions(tool.permissions() | QFile::ExeOwner);
    }
    int run(const QString &program, const QStringList &arguments) const
    {
        QProcess process;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("PATH", tools.path() + ':' + environment.value("PATH"));
        environment.insert("PGHOST", server.folder);
        environment.insert("PGUSER", "lidvar");
        environment.insert("LIDVAR_DATABASE", name);
        process.setProcessEnvironment(environment);
        process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        process.start(program, arguments);
        return process.waitForFinished(60'000) ? process.exitCode() : -1;
    }

    const QTemporaryDir tools;
    const TestServer server = TestServer::own(); // it learns who may come in
    const QString root = server.newOffice("PIERWSZE1");
    const QString name = root.section('/', -1);
};

} // namespace

TEST_F(Copies, AreRestoredWithTheLoginsOfToday)
{
    const auto count = [&] {
        workOnServerAs(root, "ADMIN", "PIERWSZE1");
        Database office(root);
        office.setFirmFolder(root + "/DANE.1");
        const int events = office.value(R"(SELECT count(*) FROM firm."ZDARZEN")").toInt();
        office.exec(R"(INSERT INTO firm."ZDARZEN"("@I") VALUES(next_key('firm','ZDARZEN')))");
        return events;
    };
    EXPECT_EQ(count(), 0);
    const QString copy = tools.filePath("copy");
    ASSERT_EQ(run("pg_dump", {"-Fc", "-p", QString::number(server.port), "-f", copy, name}), 0);
    EXPECT_EQ(count(), 1);
    ASSERT_EQ(run(LIDVAR_SERVER, {"--restore", copy}), 0);
    EXPECT_EQ(count(), 1) << "as at the time of the copy";
    ServerConnection line(*ServerAddress::fromRoot(root), serverLogon());
    line.run("SELECT logins.keep('ANNA',NULL,false)"); // the server's own functions are there
}
