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
    endStepsElsewhere(schema);
    if (depth > 0) {
        if (!isWritingTo(schema))
            throw Error(ErrorKind::General,
                        QStringLiteral("Jedna transakcja zmienia jeden zbiór: ") + writing->schema + u'/' + schema);
        writing->stored->failIfLost();
        writing->stored->beginPart(depth);
        ++depth;
        parts.push_back({beforeCommit.size(), afterCommit.size()});
        return;
    }
    Attached &file = bySchema(schema);
    file.keyBlocks.clear();
    readingTogether = false;
    file.stored->begin(!ownRows.isEmpty());
    ownRowsOf = ownRows;
    depth = 1;
    parts = {{}};
    writing = &file;
}

Database::Private::Part Database::Private::endPart()
{
    Part ended = std::move(parts.back());
    parts.pop_back();
    if (!parts.empty())
        parts.back().written.unite(ended.written);
    return ended;
}

void Database::Private::commit()
{
    if (depth > 1) {
        try {
            writing->stored->failIfLost();
            writing->stored->commitPart(depth - 1);
        } catch (...) {
            rollBack();
            throw;
        }
        --depth;
        endPart();
        return;
    }
    try {
        writing->stored->failIfLost();
        while (!beforeCommit.empty())
            for (const auto &action : std::exchange(beforeCommit, {}))
                action();
        writing->stored->commit(parts[0].written);
    } catch (...) {
        rollBack(); // a commit that failed keeps every reader out
        throw;
    }
    for (const QString &table : endPart().written)
        ++writing->ownCommits[table];
    depth = 0;
    writing = nullptr;
    tellCursors({});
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
void Database::Private::tellCursors(const QSet<QString> &takenBack)
{
    for (const Cursor &cursor : cursors) {
        try {
            cursor.ended(takenBack);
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
    const Part taken = endPart();
    for (const QString &table : taken.written)
        ++writing->ownWrites[table];
    beforeCommit.resize(std::min(beforeCommit.size(), taken.before));
    afterCommit.resize(std::min(afterCommit.size(), taken.after));
    if (depth == 0)
        writing = nullptr;
    tellCursors(taken.written);
}
