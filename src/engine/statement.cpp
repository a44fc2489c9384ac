#include "engine/statement.h"

#include "engine/database_p.h"
#include "engine/values.h"

Statement::Statement(Database &database, const QString &sql) : m_database(database)
{
    m_prepared = database.d().prepared(sql);
    if (m_prepared->inUse) {
        m_own = database.d().prepare(sql);
        m_prepared = m_own.get();
    }
    m_prepared->inUse = true;
}

Statement::~Statement()
{
    sqlite3_reset(m_prepared->handle);
    sqlite3_clear_bindings(m_prepared->handle);
    m_prepared->inUse = false;
}

Statement &Statement::bind(int place, const QVariant &value)
{
    const int result = bindValue(m_prepared->handle, place, value);
    if (result != SQLITE_OK)
        throwSqlError(m_database, result, QString::fromUtf8(sqlite3_sql(m_prepared->handle)));
    return *this;
}

Statement &Statement::bind(int place, qint64 value)
{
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
    const int result = sqlite3_step(m_prepared->handle);
    if (result == SQLITE_ROW)
        return true;
    if (result != SQLITE_DONE)
        throwSqlError(m_database, result, QString::fromUtf8(sqlite3_sql(m_prepared->handle)));
    return false;
}

void Statement::reset()
{
    sqlite3_reset(m_prepared->handle);
}

QVariant Statement::value(int column) const
{
    switch (sqlite3_column_type(m_prepared->handle, column)) {
    case SQLITE_INTEGER:
        return readValue(m_prepared->handle, column, FieldType::Integer);
    case SQLITE_FLOAT:
        return sqlite3_column_double(m_prepared->handle, column);
    case SQLITE_TEXT:
        return readValue(m_prepared->handle, column, FieldType::Text);
    case SQLITE_BLOB:
        return readValue(m_prepared->handle, column, FieldType::Blob);
    default:
        return {};
    }
}

QVariant Statement::value(int column, FieldType type) const
{
    return readValue(m_prepared->handle, column, type);
}
