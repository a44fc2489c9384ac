#include "engine/beforecommit.h"
#include "engine/database_p.h"

Transaction::Transaction(Database &database, const QString &folder) : m_database(database)
{
    database.d().begin(database.schema(folder));
    m_open = true;
}

Transaction::Transaction(Database &database, const QString &folder, const QSet<QString> &ownRowsOf)
    : m_database(database)
{
    database.d().begin(database.schema(folder), ownRowsOf);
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

void Database::Private::begin(const QString &schema, const QSet<QString> &ownRows)
{
    if (depth > 0) {
        if (!isWritingTo(schema))
            throw Error(ErrorKind::General,
                        QStringLiteral("Jedna transakcja zmienia jeden zbiór: ") + writing->schema + u'/' + schema);
        if (writing->stored->isLost())
            throw Error(ErrorKind::General, QStringLiteral("Transakcja została wycofana."));
        writing->stored->beginPart(depth);
        ++depth;
        actionsBefore.emplace_back(beforeCommit.size(), afterCommit.size());
        return;
    }
    Attached &file = bySchema(schema);
    // As many keys as the last transaction needed, because the next one is often alike.
    constexpr int atMost = 16;
    file.keyBlocks.removeIf([](const auto &block) { return block->given == 0; });
    QHash<QString, int> keys;
    for (auto [table, block] : file.keyBlocks.asKeyValueRange()) {
        keys.insert(table, std::min(block.given, atMost));
        block.change = changeOf(schema, table);
    }
    const QSet<QString> ahead = std::exchange(file.wantsKeyAhead, {});
    for (const QString &table : ahead)
        ++keys[table];
    readingTogether = false;
    const QHash<QString, qint64> first = file.stored->begin(keys, !ownRows.isEmpty());
    ownRowsOf = ownRows;
    ++transactions;
    for (const QString &table : ahead)
        if (const qint64 own = --keys[table]; first[table] > 0)
            file.keysAhead.insert(table, {first[table] + own, changeOf(schema, table), transactions});
    for (auto [table, block] : file.keyBlocks.asKeyValueRange())
        block = {first[table], first[table] > 0 ? keys[table] : 0, 0, block.change};
    depth = 1;
    actionsBefore = {{0, 0}};
    writing = &file;
    written.clear();
}

void Database::Private::commit()
{
    if (writing->stored->isLost()) {
        rollBack();
        throw Error(ErrorKind::General, QStringLiteral("Transakcja została wycofana."));
    }
    if (depth > 1) {
        try {
            writing->stored->commitPart(depth - 1);
        } catch (...) {
            rollBack();
            throw;
        }
        --depth;
        actionsBefore.pop_back();
        return;
    }
    try {
        while (!beforeCommit.empty())
            for (const auto &action : std::exchange(beforeCommit, {}))
                action();
        writing->stored->commit(written);
    } catch (...) {
        rollBack(); // a commit that failed keeps every reader out
        throw;
    }
    for (const QString &table : std::as_const(written))
        ++writing->ownCommits[table];
    depth = 0;
    writing = nullptr;
    written.clear();
    tellWatchers({});
    for (const auto &action : std::exchange(afterCommit, {})) {
        try {
            action();
        } catch (const Error &) {
            if (!store->isServer()) // else the line may have broken, but what is stored must not seem lost
                throw;
        }
    }
}

/// Never throws: the transaction has ended. A cursor that the server couldn't answer reads its rows when it is asked.
void Database::Private::tellWatchers(const QSet<QString> &takenBack)
{
    for (const auto &[cursor, ended] : watchers) {
        try {
            ended(takenBack);
        } catch (const Error &) {
        }
    }
}

void Database::Private::rollBack()
{
    --depth;
    if (depth > 0)
        writing->stored->rollBackPart(depth);
    else
        writing->stored->rollBack();
    const QSet<QString> taken = written;
    for (const QString &table : taken) {
        ++writing->ownWrites[table];
        ++writing->ownWrites[arrangementOf(table)];
    }
    beforeCommit.resize(std::min(beforeCommit.size(), actionsBefore.back().first));
    afterCommit.resize(std::min(afterCommit.size(), actionsBefore.back().second));
    actionsBefore.pop_back();
    if (depth == 0) {
        writing = nullptr;
        written.clear();
    }
    tellWatchers(taken);
}
