#include "engine/beforecommit.h"
#include "engine/database_p.h"
#include "engine/journal.h"

Transaction::Transaction(Database &database, const QString &folder) : m_database(database)
{
    database.d().begin(database.schema(folder));
    m_open = true;
}

Transaction::~Transaction()
{
    if (m_open)
        m_database.d().rollBack();
}

void Transaction::commit()
{
    m_open = false;
    m_database.d().commit();
}

void Transaction::afterCommit(Database &database, std::function<void()> action)
{
    if (database.inTransaction())
        database.d().afterCommit.push_back(std::move(action));
    else
        action();
}

void beforeCommit(Database &database, std::function<void()> action)
{
    Q_ASSERT(database.inTransaction());
    database.d().beforeCommit.push_back(std::move(action));
}

/// What begins and ends the transaction at a depth. A long one needs them for every row.
static const auto &nestingSql(int depth)
{
    struct Nesting {
        QString begin;
        QString end;
    };
    static std::vector<Nesting> known;
    for (int next = int(known.size()); next <= depth; ++next)
        known.push_back({QStringLiteral("SAVEPOINT s%1").arg(next), QStringLiteral("RELEASE s%1").arg(next)});
    return known[size_t(depth)];
}

bool Database::Private::lost() const
{
    return depth > 0 && sqlite3_get_autocommit(handle);
}

void Database::Private::begin(const QString &schema)
{
    if (depth > 0) {
        if (schema != writingTo)
            throw Error(ErrorKind::General,
                        QStringLiteral("Jedna transakcja zmienia jeden zbiór: ") + writingTo + u'/' + schema);
        if (lost())
            throw Error(ErrorKind::General, QStringLiteral("Transakcja została wycofana."));
        Statement(q, nestingSql(depth).begin).step();
        ++depth;
        actionsBefore.emplace_back(beforeCommit.size(), afterCommit.size());
        return;
    }
    Attached &file = bySchema(schema);
    if (!sqlite3_get_autocommit(handle))
        execute("COMMIT"); // of a `ReadTogether`, which would keep us from writing
    takeKeysAhead(file);
    if (const int seat = file.turn->take(patience))
        throwWriting(file, seat);
    try {
        // BEGIN IMMEDIATE would lock every attached file. A write that changes nothing locks this one alone, and waits.
        beginReading();
        Statement(q, QStringLiteral("DELETE FROM %1.lidvar_changes WHERE 0").arg(schema)).step();
        Statement version(q, QStringLiteral("PRAGMA %1.user_version").arg(schema));
        version.step();
        checkVersion(int(version.integer(0)), databaseFile(file.folder)); // a newer program may have come meanwhile
    } catch (...) {
        sqlite3_exec(handle, "ROLLBACK", nullptr, nullptr, nullptr);
        file.turn->end();
        throw;
    }
    depth = 1;
    actionsBefore = {{0, 0}};
    writingTo = schema;
    written.clear();
}

/// SQLite would do so by itself, but before 3.51.3 a commit of somebody else at the same moment can damage the file.
void Database::Private::emptyLog(const QString &schema)
{
    constexpr int pagesKept = 1'000;
    if (std::exchange(loggedPages, 0) >= pagesKept) // what a reader still needs stays until the next time
        sqlite3_wal_checkpoint_v2(handle, schema.toUtf8().constData(), SQLITE_CHECKPOINT_PASSIVE, nullptr, nullptr);
}

void Database::Private::commit()
{
    if (lost()) {
        rollBack();
        throw Error(ErrorKind::General, QStringLiteral("Transakcja została wycofana."));
    }
    if (depth > 1) {
        --depth;
        actionsBefore.pop_back();
        Statement(q, nestingSql(depth).end).step();
        return;
    }
    try {
        while (!beforeCommit.empty())
            for (const auto &action : std::exchange(beforeCommit, {}))
                action();
        for (const QString &table : std::as_const(written))
            Statement(q,
                      QStringLiteral("INSERT INTO %1.lidvar_changes VALUES(?1,1)"
                                     " ON CONFLICT(name) DO UPDATE SET commits=commits+1")
                          .arg(writingTo))
                .bind(1, table)
                .step();
        // SQLite changes the first page after it has locked out the readers. Changed before, it is in the journal that
        // is written while they still read.
        if (!written.isEmpty()) {
            const QString version = QStringLiteral("PRAGMA %1.user_version").arg(writingTo);
            execute(version + u'=' + q.value(version).toString());
        }
        if (Journals::isLogLost(handle, writingTo.toUtf8().constData()))
            throwSqlError(q, SQLITE_READONLY_DBMOVED, {});
        const Journals::SyncedLater later;
        execute("COMMIT");
        emptyLog(writingTo);
        bySchema(writingTo).turn->end(); // others go on meanwhile
    } catch (...) {
        rollBack(); // a COMMIT that failed keeps every reader out
        throw;
    }
    Attached &file = bySchema(writingTo);
    for (const QString &table : std::as_const(written)) {
        ++file.stamps[table];
        ++file.ownCommits[table];
    }
    depth = 0;
    writingTo.clear();
    written.clear();
    for (const auto &[cursor, ended] : watchers)
        ended({});
    for (const auto &action : std::exchange(afterCommit, {}))
        action();
}

void Database::Private::rollBack()
{
    --depth;
    if (!sqlite3_get_autocommit(handle)) {
        const QByteArray sql = depth == 0 ? QByteArrayLiteral("ROLLBACK")
                                          : QStringLiteral("ROLLBACK TO s%1; RELEASE s%1").arg(depth).toUtf8();
        sqlite3_exec(handle, sql.constData(), nullptr, nullptr, nullptr);
    }
    const QSet<QString> taken = written;
    for (const QString &table : taken) {
        ++bySchema(writingTo).ownWrites[table];
        ++bySchema(writingTo).ownWrites[arrangementOf(table)];
    }
    beforeCommit.resize(std::min(beforeCommit.size(), actionsBefore.back().first));
    afterCommit.resize(std::min(afterCommit.size(), actionsBefore.back().second));
    actionsBefore.pop_back();
    if (depth == 0) {
        bySchema(writingTo).turn->end();
        writingTo.clear();
        written.clear();
    }
    for (const auto &[cursor, ended] : watchers)
        ended(taken);
}
