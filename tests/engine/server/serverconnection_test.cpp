/*
 * Checks a PostgreSQL client connection against a running test server: how addresses are read, how
 * values and errors come back, when a logon is refused, and what happens when the line breaks.
 * Tests on the fixture get a new database and two sessions in it, so that one session can end the
 * other and the first must then recover or refuse. Roles belong to the whole server and not to one
 * database, so tests that need a logon with a password create their own.
 */
#include "engine/server/serverconnection.h"

#include "base/currency.h"
#include "base/errors.h"
#include "support/server.h"
#include <QDateTime>
#include <QScopeGuard>
#include <QThread>
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

class Line : public testing::Test {
protected:
    Line() { line.execute("CREATE SCHEMA lidvar"); }

    // Must stand before both connections: members are initialised in the order of declaration, and
    // each connection takes its address from this.
    const QString root = TestServer::instance().newDatabase();
    ServerConnection line{*ServerAddress::fromRoot(root), {"lidvar", {}}};
    ServerConnection other{*ServerAddress::fromRoot(root), {"lidvar", {}}};

    /// The server drops the line, as when it is restarted.
    void breakLine() { other.run("SELECT pg_terminate_backend($1::int)", {line.value("SELECT pg_backend_pid()")}); }
};

// Gives the kind of the Error thrown by the work. Aborted stands for no Error at all, so a test
// that expects another kind also fails when nothing is thrown.
ErrorKind kindOf(const std::function<void()> &work)
{
    try {
        work();
    } catch (const Error &error) {
        return error.kind;
    }
    return ErrorKind::Aborted;
}

} // namespace

TEST(ServerAddress, NamesHostPortAndDatabase)
{
    // The first row has no port and must get 5432. In the third the host is itself a path, so its
    // slashes must not be taken for the one before the database.
    for (const auto &[root, host, port, database] :
         std::initializer_list<std::tuple<const char *, const char *, int, const char *>>{
             {"server:biuro/lidvar", "biuro", 5432, "lidvar"},
             {"server:192.168.1.7:5433/ksiegi", "192.168.1.7", 5433, "ksiegi"},
             {"server:/run/postgresql:5433/lidvar", "/run/postgresql", 5433, "lidvar"}}) {
        const auto address = ServerAddress::fromRoot(root);
        // Ends the test before an empty result is dereferenced below.
        ASSERT_TRUE(address) << root;
        EXPECT_EQ(address->host, host);
        EXPECT_EQ(address->port, port);
        EXPECT_EQ(address->database, database);
    }
    EXPECT_FALSE(ServerAddress::fromRoot("/home/anna/Lidvar"));
}

TEST_F(Line, GivesValuesBackAsSqliteHoldsThem)
{
    line.execute("CREATE TABLE t(i int, f float8, m numeric(19,4), d text, b bytea)");
    // The length is given because the first byte is zero and would otherwise end the array at
    // once.
    const QByteArray bytes("\0\x01\xff", 3);
    line.run("INSERT INTO t VALUES($1,$2,$3,$4,$5)",
             {7, 0.1, QVariant::fromValue(*Currency::fromText(u"-1234.5")), QDate(2024, 3, 5), bytes});
    // Values of other types than their columns: a bool for an int, a double for a numeric, a
    // moment for text, and an empty QVariant for NULL.
    line.run("INSERT INTO t VALUES($1,$2,$3,$4,$5)",
             {true, 1e300, 12.34, QDateTime(QDate(2024, 3, 5), QTime(7, 8, 9)), QVariant()});
    // Cells come in one flat list, row by row: two rows of 8 make 16, with i=7 first. The
    // comparison with 12.34 gives 0 for -1234.5 and 1 for 12.34, the shift needs more than 32
    // bits, and the window sum is 7+1=8 in both rows.
    const StoreAnswer answer =
        line.run("SELECT i, f, m, d, b, m=$1, i::bigint<<40, sum(i) OVER() FROM t ORDER BY i DESC", {12.34});
    ASSERT_EQ(answer.columns, 8);
    EXPECT_THAT(answer.cells,
                testing::ElementsAre(QVariant(7), QVariant(0.1), QVariant(-1234.5), QVariant("2024-03-05"),
                                     QVariant(bytes), QVariant(0), QVariant(7LL << 40), QVariant(8), QVariant(1),
                                     QVariant(1e300), QVariant(12.34), QVariant("2024-03-05 07:08:09"), QVariant(),
                                     QVariant(1), QVariant(1LL << 40), QVariant(8)));
    EXPECT_EQ(line.run("UPDATE t SET i=0").changed, 2);
}

TEST_F(Line, TellsErrorsByKind)
{
    line.execute(R"(CREATE TABLE "KONTRAH"("@I" int PRIMARY KEY, "Skrot" text, "Nip" text, UNIQUE("Skrot","Nip")))");
    line.run(R"(INSERT INTO "KONTRAH" VALUES(1,'ABC','1'))");
    try {
        // The primary key 2 is new; only the pair ABC and 1 repeats. Of the two columns in that
        // constraint, the first is expected as the field.
        line.run(R"(INSERT INTO "KONTRAH" VALUES(2,'ABC','1'))");
        FAIL();
    } catch (const Error &error) {
        EXPECT_EQ(error.kind, ErrorKind::KeyViolation);
        EXPECT_EQ(error.table, "KONTRAH");
        EXPECT_EQ(error.field, "Skrot");
    }
    EXPECT_EQ(kindOf([&] { line.run("SELECT 1 FROM brak"); }), ErrorKind::TableMissing);
    EXPECT_EQ(kindOf([&] { line.run("SELEKT"); }), ErrorKind::InvalidSql);
    EXPECT_EQ(line.value("SELECT 5"), 5); // and goes on
}

TEST_F(Line, SaysWhyNobodyIsLetIn)
{
    const TestServer &server = TestServer::instance();
    const QString database = root.section(u'/', -1);
    // The process id keeps runs that share a server from colliding over the role's name.
    const QString user = "anna" + QString::number(::getpid());
    line.execute("CREATE ROLE " + user + " LOGIN PASSWORD 'tajne'");
    // By network: encrypted, and the server shows that it knows the password, too.
    EXPECT_EQ(ServerConnection({"127.0.0.1", server.port, database}, {user, "tajne"})
                  .value("SELECT ssl::int FROM pg_stat_ssl WHERE pid=pg_backend_pid()"),
              1);
    // An empty text means the logon succeeded, so a wrongly admitted user fails the comparison.
    // Each call below spoils one thing only: the password, the database or the port.
    const auto message = [&](const ServerAddress &address, const ServerLogon &logon) {
        try {
            ServerConnection refused(address, logon);
        } catch (const Error &error) {
            return error.message;
        }
        return QString();
    };
    EXPECT_EQ(message({"127.0.0.1", server.port, database}, {user, "inne"}),
              "Serwer 127.0.0.1 nie zna takiego użytkownika albo hasło jest inne.");
    EXPECT_EQ(message({"127.0.0.1", server.port, "brak"}, {user, "tajne"}),
              "Na serwerze 127.0.0.1 nie ma bazy danych brak.");
    EXPECT_EQ(message({"127.0.0.1", 1, database}, {user, "tajne"}),
              "Nie można połączyć się z serwerem 127.0.0.1. Sprawdź, czy jest włączony i czy działa sieć.");
    line.execute("DROP ROLE " + user);
}

/// Whoever answers in the server's place asks for the password as it is, and gets nothing.
TEST(ServerPassword, IsGivenToNobodyWhoAsksForIt)
{
    const int door = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    // Port 0 lets the system choose a free one, which getsockname then writes back for the
    // connection below to use.
    sockaddr_in place{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof place;
    ASSERT_EQ(::bind(door, reinterpret_cast<sockaddr *>(&place), size), 0);
    // Listening starts before the thread does, so a client that arrives before accept waits in the
    // queue and is not refused.
    ASSERT_EQ(::listen(door, 4), 0);
    ::getsockname(door, reinterpret_cast<sockaddr *>(&place), &size);
    QByteArray heard;
    std::thread impostor([&] {
        const int line = ::accept(door, nullptr, nullptr);
        char bytes[4096];
        for (const QByteArray &answer :
             {QByteArray("N"), QByteArray("R\0\0\0\x08\0\0\0\x03", 9)}) { // no TLS; "password?"
            // A failed read gives -1, which QByteArray would take as "up to the zero byte" of an
            // unfilled buffer; hence the floor of 0.
            heard += QByteArray(bytes, std::max<ssize_t>(::read(line, bytes, sizeof bytes), 0));
            ::send(line, answer.constData(), size_t(answer.size()), MSG_NOSIGNAL);
        }
        // Reads on until the client hangs up, so that anything sent in reply to the password
        // request is caught too.
        for (ssize_t count; (count = ::read(line, bytes, sizeof bytes)) > 0;)
            heard += QByteArray(bytes, count);
        ::close(line);
    });
    EXPECT_THROW(ServerConnection({"127.0.0.1", ntohs(place.sin_port), "lidvar"}, {"lidvar/ANNA", "tajne"}), Error);
    // The thread writes to heard, so it must have ended before the checks read it.
    impostor.join();
    ::close(door);
    // Had the client said nothing, the two checks below would prove nothing.
    EXPECT_FALSE(heard.isEmpty());
    EXPECT_FALSE(heard.contains("tajne"));
    EXPECT_FALSE(heard.contains("ANNA")) << "nor who asks";
}

/// Also by an encrypted line: its certificate can be anybody's.
TEST_F(Line, GivesThePasswordToNoServerThatWantsItPlain)
{
    const int port = TestServer::instance().port;
    line.execute("CREATE ROLE asked_plainly LOGIN PASSWORD 'tajne'"); // see support/server.sh
    const QByteArray plain = "host=127.0.0.1 user=asked_plainly password=tajne dbname=postgres port=";
    // Plain libpq gets in with the same role, password and port, so the refusal below cannot come
    // from a mistake in these.
    PGconn *careless = PQconnectdb((plain + QByteArray::number(port)).constData());
    EXPECT_EQ(PQstatus(careless), CONNECTION_OK) << PQerrorMessage(careless);
    PQfinish(careless);
    EXPECT_THROW(ServerConnection({"127.0.0.1", port, "postgres"}, {"asked_plainly", "tajne"}), Error);
    line.execute("DROP ROLE asked_plainly");
}

TEST_F(Line, GoesOnAfterABreakButNotInsideATransaction)
{
    line.execute("CREATE TABLE t(i int)");
    const int opening = line.opening();
    breakLine();
    EXPECT_EQ(line.value("SELECT count(*) FROM t"), 0);
    EXPECT_NE(line.opening(), opening);

    // The countdown ends the first three new sessions and spares the fourth. The 5000 makes the
    // server wait up to that many milliseconds for the session's end, so the break comes before
    // the question goes on.
    int breaks = 3; // the cable has a loose contact
    line.onOpened = [&] {
        if (--breaks >= 0)
            other.run("SELECT pg_terminate_backend($1::int,5000)", {line.process()});
    };
    breakLine();
    EXPECT_EQ(line.value("SELECT count(*) FROM t"), 0);

    line.run("BEGIN");
    line.run("INSERT INTO t VALUES(1)");
    breakLine();
    // The first insert was lost with its session. Reopening quietly here would let the later rows
    // be stored without it, so the line refuses until forgetTransaction is called; the count of 0
    // shows that none of the three stayed.
    EXPECT_EQ(kindOf([&] { line.run("INSERT INTO t VALUES(2)"); }), ErrorKind::FileError);
    EXPECT_EQ(kindOf([&] { line.run("INSERT INTO t VALUES(3)"); }), ErrorKind::FileError); // else it would stand alone
    line.forgetTransaction();
    EXPECT_EQ(line.value("SELECT count(*) FROM t"), 0);
}

/// Everybody chooses a password at his first logon, and nobody may have to click before his program is back.
TEST_F(Line, ComesBackWithTheNewPasswordOfItsUser)
{
    const QString user = "jan" + QString::number(::getpid());
    line.execute("CREATE ROLE " + user + " LOGIN PASSWORD 'tajne'");
    const ServerLogon before = serverLogon();
    // The logon is shared by the whole process, so it is put back even if the test leaves early by
    // an exception.
    const auto restore = qScopeGuard([&] { setServerLogon(before); });
    setServerLogon({user, "tajne"});
    ServerConnection own({"127.0.0.1", TestServer::instance().port, root.section(u'/', -1)}, serverLogon());
    // An open session outlives a change of password. Once ended, this connection can return only
    // with the new one, which it was not built with and must take from the shared logon.
    line.execute("ALTER ROLE " + user + " PASSWORD 'nowe'");
    setServerLogon({user, "nowe"});
    line.run("SELECT pg_terminate_backend($1::int,5000)", {own.process()});
    while (!own.isBroken())
        own.notices(); // by which it sees the break
    // Waits at most 100 times 50 ms, about five seconds.
    for (int waits = 0; waits < 100 && !own.comesBack(); ++waits)
        QThread::msleep(50);
    EXPECT_TRUE(own.comesBack());
}

TEST_F(Line, SendsLaterWritesWithTheNextQuestion)
{
    line.execute("CREATE TABLE t(i int PRIMARY KEY)");
    line.run("BEGIN");
    for (int i = 0; i < 250; ++i)
        line.later("INSERT INTO t VALUES($1)", {i});
    // The count must include the 250 waiting inserts, so they have to reach the server before the
    // question.
    EXPECT_EQ(line.value("SELECT count(*) FROM t"), 250);
    // 7 is already among 0 to 249, but the duplicate is not reported here: it surfaces at the next
    // call that waits for an answer, the COMMIT.
    line.later("INSERT INTO t VALUES($1)", {7});
    EXPECT_EQ(kindOf([&] { line.run("COMMIT"); }), ErrorKind::KeyViolation);
    line.run("ROLLBACK");
    EXPECT_EQ(line.value("SELECT count(*) FROM t"), 0);
}
