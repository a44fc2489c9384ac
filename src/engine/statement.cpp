#include "engine/statement.h"

#include "base/polish.h"
#include "engine/database_p.h"
#include "engine/values.h"
#include <sqlite3.h>
#include <string_view>

/// What a server is asked and answers. Each row becomes one of SQLite's, so that values are read in one way only.
struct Statement::ServerRows {
    QVariantList values;
    std::shared_ptr<const StoreAnswer> answer;
    size_t next = 0; ///< cell of the answer
    bool isAsked = false;
    std::unique_ptr<Statement> row;
};

Statement::Statement(Database &database, const QString &sql) : Statement(database.d().connection, sql)
{
}

Statement::Statement(Connection &connection, const QString &sql)
    : m_connection(connection), m_prepared(connection.prepared(sql))
{
    if (m_prepared->inUse) {
        m_own = connection.prepare(sql);
        m_prepared = m_own.get();
    }
    m_prepared->inUse = true;
    m_row = m_prepared->handle;
    if (connection.server && m_prepared->isAboutTables)
        m_server = std::make_unique<ServerRows>();
}

Statement::~Statement()
{
    sqlite3_reset(m_prepared->handle);
    sqlite3_clear_bindings(m_prepared->handle);
    m_prepared->inUse = false;
}

Statement &Statement::bind(int place, const QVariant &value)
{
    if (const int result = bindValue(m_prepared->handle, place, value); result != SQLITE_OK)
        m_connection.fail(result, m_prepared->sql);
    if (m_server) {
        m_server->values.resize(std::max<qsizetype>(place, m_server->values.size()));
        m_server->values[place - 1] = value;
    }
    return *this;
}

Statement &Statement::bind(int place, qint64 value)
{
    if (m_server)
        return bind(place, QVariant(value));
    sqlite3_bind_int64(m_prepared->handle, place, value);
    return *this;
}

Statement &Statement::bindAll(const QVariantList &values)
{
    for (int i = 0; i < values.size(); ++i)
        bind(i + 1, values[i]);
    return *this;
}

bool Statement::step()
{
    if (m_server)
        return stepOnServer();
    const int result = sqlite3_step(m_prepared->handle);
    if (result == SQLITE_ROW)
        return true;
    if (result != SQLITE_DONE)
        m_connection.fail(result, m_prepared->sql);
    return false;
}

bool Statement::stepOnServer()
{
    ServerRows &rows = *m_server;
    if (!std::exchange(rows.isAsked, true)) {
        rows.answer = m_connection.ask(*m_prepared, rows.values);
        rows.next = 0;
        if (m_prepared->changesTables()) // SQLite has to know them as well
            while (sqlite3_step(m_prepared->handle) == SQLITE_ROW) { }
    }
    if (rows.next >= rows.answer->cells.size())
        return false;
    if (!rows.row) {
        const QString places = QStringLiteral("SELECT ?") + QStringLiteral(",?").repeated(rows.answer->columns - 1);
        rows.row = std::make_unique<Statement>(m_connection, places);
        m_row = rows.row->m_row;
    }
    rows.row->reset();
    for (int column = 1; column <= rows.answer->columns; ++column)
        rows.row->bind(column, rows.answer->cells[rows.next++]);
    return rows.row->step();
}

int Statement::run()
{
    if (m_server) {
        step();
        return m_server->answer->changed;
    }
    const qint64 before = m_connection.changedRows();
    while (step()) { }
    return int(m_connection.changedRows() - before);
}

int Statement::runLater()
{
    if (!m_server)
        return run();
    m_connection.server->runLater(*m_prepared, m_server->values);
    return 1;
}

void Statement::reset()
{
    sqlite3_reset(m_prepared->handle);
    if (m_server)
        m_server->isAsked = false;
}

int Statement::columnCount() const
{
    return sqlite3_column_count(m_prepared->handle);
}

qint64 Statement::integer(int column) const
{
    return sqlite3_column_int64(m_row, column);
}

QVariant Statement::value(int column) const
{
    switch (sqlite3_column_type(m_row, column)) {
    case SQLITE_INTEGER: {
        const qint64 number = integer(column);
        return number == int(number) ? QVariant(int(number)) : QVariant(number);
    }
    case SQLITE_FLOAT:
        return sqlite3_column_double(m_row, column);
    case SQLITE_TEXT:
        return readValue(m_row, column, FieldType::Text);
    case SQLITE_BLOB:
        return readValue(m_row, column, FieldType::Blob);
    default:
        return {};
    }
}

QVariant Statement::value(int column, FieldType type) const
{
    return readValue(m_row, column, type);
}

/// SQLite's order: null, numbers, texts, bytes.
int Statement::compare(int column, const Statement &other) const
{
    sqlite3_value *a = sqlite3_column_value(m_row, column);
    sqlite3_value *b = sqlite3_column_value(other.m_row, column);
    const auto rank = [](sqlite3_value *value) {
        const int type = sqlite3_value_type(value);
        return type == SQLITE_NULL ? 0 : type == SQLITE_TEXT ? 2 : type == SQLITE_BLOB ? 3 : 1;
    };
    if (rank(a) != rank(b))
        return rank(a) - rank(b);
    if (rank(a) == 2) {
        const auto text = [](sqlite3_value *value) {
            return std::string_view(reinterpret_cast<const char *>(sqlite3_value_text(value)),
                                    size_t(sqlite3_value_bytes(value)));
        };
        return comparePolish(text(a), text(b));
    }
    const double x = sqlite3_value_double(a);
    const double y = sqlite3_value_double(b);
    return x < y ? -1 : x > y ? 1 : 0;
}
