/*
 * Finds or starts a PostgreSQL server for the tests and makes databases on it. A script starts the
 * server and writes its folder and port to a file, from which serverIn() reads them. Databases go
 * by a root, "server:FOLDER:PORT/NAME", whose last part is cut out again wherever SQL or a role
 * needs the name. The logon is one setting for the whole process: lineTo() sets it to "lidvar", so
 * call workOnServerAs() after the methods that use lineTo(), not before.
 */
#include "support/server.h"

#include "engine/database.h"
#include "engine/server/serverconnection.h"
#include <QDateTime>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <stdexcept>
#include <unistd.h>

/// What the script wrote, if that server still runs.
static std::optional<TestServer> serverIn(const QString &file)
{
    QFile address(file);
    if (!address.open(QIODevice::ReadOnly))
        return {};
    // The folder and the port, parted by white space, as in "/tmp/pg 5433"; the folder's path
    // can't contain any itself.
    const QList<QByteArray> words = address.readAll().simplified().split(' ');
    const TestServer server{QString::fromUtf8(words.value(0)), words.value(1).toInt()};
    // The file with the address can outlive its server, so postmaster.pid, which PostgreSQL keeps
    // while it runs, decides.
    return QFile::exists(server.folder + QStringLiteral("/data/postmaster.pid")) ? std::optional(server) : std::nullopt;
}

const TestServer &TestServer::instance()
{
    // Worked out once in a process: the shared server if it runs, else one of its own.
    static const TestServer server = [] {
        const auto shared = serverIn(QStringLiteral(LIDVAR_TEST_SERVER));
        return shared ? *shared : own();
    }();
    return server;
}

TestServer TestServer::own()
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("address"));
    QProcess::execute(QStringLiteral(LIDVAR_SERVER_SCRIPT), {file});
    // Read before `folder` goes, since the address is deleted with it. This also shows whether the
    // script succeeded, as its result isn't looked at.
    const auto server = serverIn(file);
    if (!server)
        throw std::runtime_error("No PostgreSQL server: is the package \"postgresql\" installed?");
    return *server;
}

void TestServer::restart(const QString &how) const
{
    QProcess::execute(QStringLiteral(LIDVAR_SERVER_SCRIPT), {QStringLiteral("--restart"), folder, how});
}

static QString rootOf(const TestServer &server, const QString &database)
{
    return QStringLiteral("server:%1:%2/%3").arg(server.folder).arg(server.port).arg(database);
}

static ServerConnection lineTo(const TestServer &server, const QString &database = QStringLiteral("postgres"))
{
    // Replaces the user that workOnServerAs() chose, and it stays so after the line is closed.
    setServerLogon({QStringLiteral("lidvar"), {}});
    return ServerConnection({server.folder, server.port, database}, serverLogon());
}

/// What tests ask SQLite to see many rows as one text.
static const QString functionsOfTests = QStringLiteral(R"(
CREATE FUNCTION lidvar.joined(list text, next anynonarray, sign text) RETURNS text LANGUAGE sql IMMUTABLE
  AS 'SELECT CASE WHEN next IS NULL THEN list ELSE concat(list || sign, next) END';
CREATE FUNCTION lidvar.joined(list text, next anynonarray) RETURNS text LANGUAGE sql IMMUTABLE
  AS 'SELECT lidvar.joined(list, next, '','')';
CREATE AGGREGATE lidvar.group_concat(anynonarray) (SFUNC=lidvar.joined, STYPE=text);
CREATE AGGREGATE lidvar.group_concat(anynonarray, text) (SFUNC=lidvar.joined, STYPE=text);
)");

/// Never that of an earlier test whose process had the same number: the roles of its office are still there.
static QString newName()
{
    static int made = 0;
    static const QString started = QString::number(QDateTime::currentSecsSinceEpoch(), 36);
    // The time tells runs apart, the process number those begun in the same second, and the
    // counter the names within one process. All letters are small, so PostgreSQL leaves the name
    // as it is without quotes.
    return QStringLiteral("test_%1_%2_%3").arg(started).arg(::getpid()).arg(++made);
}

QString TestServer::newDatabase() const
{
    const QString name = newName();
    lineTo(*this).execute(QStringLiteral("CREATE DATABASE ") + name);
    return rootOf(*this, name);
}

QString TestServer::newBooks() const
{
    const QString model = QStringLiteral("model");
    ServerConnection line = lineTo(*this);
    // The lock belongs to this session and to the database "postgres", where all tests meet by
    // lineTo()'s default. If making the model throws, the lock ends with the session.
    line.run(QStringLiteral("SELECT pg_advisory_lock(1)")); // one test makes it, the others copy
    if (line.value(QStringLiteral("SELECT 1 FROM pg_database WHERE datname=$1"), {model}).isNull()) {
        // Built under a name of its own and renamed last, so "model" exists only when it is
        // complete. After a failure the next test begins anew.
        const QString draft = newDatabase();
        Database::create(draft);
        // A temporary object, gone at the end of the line, like the connection two lines on:
        // PostgreSQL renames no database that somebody is connected to.
        Database(draft).setFirmFolder(draft + QStringLiteral("/DANE.1"));
        const QString name = draft.section(u'/', -1);
        lineTo(*this, name).execute(functionsOfTests);
        line.execute(QStringLiteral("ALTER DATABASE %1 RENAME TO %2").arg(name, model));
    }
    line.run(QStringLiteral("SELECT pg_advisory_unlock(1)"));
    const QString name = newName();
    line.execute(QStringLiteral("CREATE DATABASE %1 TEMPLATE %2 STRATEGY file_copy").arg(name, model));
    return rootOf(*this, name);
}

QString TestServer::newOffice(const QString &passwordOfAdmin, Contents contents) const
{
    const QString name = newName();
    // The "h" that ends "-Xqh" takes the folder as its value, so psql comes in by the socket. If
    // psql can't be started, the result is negative and is refused below as well.
    const int result = QProcess::execute(
        QStringLiteral("psql"),
        {QStringLiteral("-Xqh"), folder, QStringLiteral("-p"), QString::number(port), QStringLiteral("-Ulidvar"),
         QStringLiteral("-dpostgres"), QStringLiteral("-vdatabase=") + name,
         QStringLiteral("-vpassword=") + passwordOfAdmin, QStringLiteral("-f"), QStringLiteral(LIDVAR_SERVER_SETUP)});
    if (result != 0)
        throw std::runtime_error("setup.sql was refused");
    const QString root = rootOf(*this, name);
    // Before the database is filled, so that ADMIN makes its tables. ADMIN also remains the user
    // after the return.
    workOnServerAs(root, QStringLiteral("ADMIN"));
    if (contents == Empty)
        return root;
    Database::create(root);
    Database(root).setFirmFolder(root + QStringLiteral("/DANE.1"));
    return root;
}

void workOnServerAs(const QString &root, const QString &user, const QString &password)
{
    // Roles belong to the whole server, so an office's users carry its database's name:
    // "NAME/ANNA".
    setServerLogon({user.isEmpty() ? QStringLiteral("lidvar") : root.section(u'/', -1) + u'/' + user, password});
}

void TestServer::listenEverywhere() const
{
    ServerConnection line = lineTo(*this);
    line.execute(QStringLiteral("ALTER SYSTEM SET listen_addresses='*'"));
    QFile rules(folder + QStringLiteral("/data/pg_hba.conf"));
    if (rules.open(QIODevice::Append))
        rules.write("hostssl all all samenet scram-sha-256\n");
    // Closed first, so that the rule is on disk when the server starts again. The restart is
    // needed because listen_addresses is read only at the start.
    rules.close();
    restart(QStringLiteral("fast"));
}

void TestServer::drop(const QString &root) const
{
    // FORCE ends connections that are still open, which would otherwise stop the drop.
    lineTo(*this).execute(QStringLiteral("DROP DATABASE IF EXISTS %1 WITH (FORCE)").arg(root.section(u'/', -1)));
}

bool areTestsOnServer()
{
    return qEnvironmentVariableIsSet("LIDVAR_ON_SERVER");
}
