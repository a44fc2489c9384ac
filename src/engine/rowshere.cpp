#include "engine/rowshere.h"

#include "base/mapped.h"
#include "engine/database_p.h"
#include "engine/readtogether.h"

namespace {

struct FetchedRows {
    ReadColumns from;
    StoreAnswer answer;
};

FetchedRows fetch(Database &database, ReadColumns from)
{
    const TableDef *table = Catalogue::instance().find(from.table);
    if (table && !from.columns.contains(table->key))
        from.columns.prepend(table->key); // in its order they were entered
    const QStringList names = mapped(from.columns, quotedName);
    const QString sql =
        QStringLiteral("SELECT %1 FROM %2.%3")
            .arg(names.isEmpty() ? QStringLiteral("1") : names.join(u','), from.schema, quotedName(from.table));
    Connection &connection = database.d().connection;
    StoreAnswer answer = connection.server->run(*connection.prepare(sql), {});
    return {std::move(from), std::move(answer)};
}

/// Into the empty table of that name.
void put(Connection &connection, const FetchedRows &rows)
{
    const auto &[from, answer] = rows;
    if (from.columns.isEmpty())
        return;
    // The server may hold a value twice where an index forbids it: there it couldn't be made.
    if (const TableDef *table = Catalogue::instance().find(from.table))
        for (const IndexDef &index : table->indexes)
            if (index.unique)
                connection.execute(QStringLiteral("DROP INDEX IF EXISTS %1.%2")
                                       .arg(from.schema, quotedName(from.table + u'.' + index.name)));
    QStringList names, places;
    for (const QString &column : from.columns) {
        names.append(quotedName(column));
        places.append(QStringLiteral("?"));
    }
    Statement insert(connection,
                     QStringLiteral("INSERT INTO %1.%2(%3) VALUES(%4)")
                         .arg(from.schema, quotedName(from.table), names.join(u','), places.join(u',')));
    for (size_t cell = 0; cell < answer.cells.size(); insert.reset()) {
        for (int column = 1; column <= answer.columns; ++column)
            insert.bind(column, answer.cells[cell++]);
        insert.step();
    }
}

} // namespace

RowsHere::RowsHere(Database &database, const QString &select)
    : m_database(database), m_server(database.d().connection.server)
{
    if (!m_server)
        return;
    Connection &connection = database.d().connection;
    std::vector<FetchedRows> all;
    {
        const ReadTogether together(database);
        for (const ReadColumns &from : connection.columnsRead(select))
            all.push_back(fetch(database, from));
    }
    connection.execute("BEGIN");
    connection.server = nullptr;
    try {
        for (const FetchedRows &rows : all)
            put(connection, rows);
    } catch (...) {
        end();
        throw;
    }
}

RowsHere::~RowsHere()
{
    if (m_server)
        end();
}

void RowsHere::end()
{
    Connection &connection = m_database.d().connection;
    connection.server = m_server;
    connection.tryExecute(QStringLiteral("ROLLBACK")); // the tables here are empty again
}
