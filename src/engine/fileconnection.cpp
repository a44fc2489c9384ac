#include "engine/fileconnection.h"

#include "engine/database_p.h"

FileConnection::FileConnection(const QString &file, int flags) : m_file(file)
{
    const int result = sqlite3_open_v2(file.toUtf8().constData(), &m_handle, flags, nullptr);
    if (result != SQLITE_OK) {
        const QString detail = QString::fromUtf8(sqlite3_errmsg(m_handle));
        sqlite3_close_v2(m_handle);
        throwSqlError(result, detail, file);
    }
    sqlite3_extended_result_codes(m_handle, 1);
    sqlite3_busy_timeout(m_handle, 5'000);
    registerFunctions(m_handle);
}

void FileConnection::exec(const QString &sql)
{
    sqlite3_stmt *statement = nullptr;
    int result = sqlite3_prepare_v2(m_handle, sql.toUtf8().constData(), -1, &statement, nullptr);
    while (result == SQLITE_OK || result == SQLITE_ROW)
        result = sqlite3_step(statement);
    sqlite3_finalize(statement);
    if (result != SQLITE_DONE)
        fail(result, sql);
}

void FileConnection::takeContentsOf(FileConnection &other)
{
    sqlite3_db_config(m_handle, SQLITE_DBCONFIG_RESET_DATABASE, 1, nullptr);
    sqlite3_backup *copy = sqlite3_backup_init(m_handle, "main", other.m_handle, "main");
    if (!copy)
        fail(sqlite3_errcode(m_handle));
    const int result = sqlite3_backup_step(copy, -1);
    sqlite3_backup_finish(copy);
    sqlite3_db_config(m_handle, SQLITE_DBCONFIG_RESET_DATABASE, 0, nullptr);
    if (result != SQLITE_DONE)
        fail(result);
}

QList<QStringList> FileConnection::texts(const QString &sql, const QString &value)
{
    QList<QStringList> rows;
    sqlite3_stmt *statement = nullptr;
    sqlite3_prepare_v2(m_handle, sql.toUtf8().constData(), -1, &statement, nullptr);
    if (!value.isEmpty())
        sqlite3_bind_text(statement, 1, value.toUtf8().constData(), -1, SQLITE_TRANSIENT);
    while (statement && sqlite3_step(statement) == SQLITE_ROW) {
        QStringList row;
        for (int i = 0; i < sqlite3_column_count(statement); ++i)
            row.append(QString::fromUtf8(reinterpret_cast<const char *>(sqlite3_column_text(statement, i))));
        rows.append(row);
    }
    sqlite3_finalize(statement);
    return rows;
}

void FileConnection::fail(int code, const QString &sql) const
{
    throwSqlError(code, QString::fromUtf8(sqlite3_errmsg(m_handle)), m_file, sql);
}
