#pragma once

#include "engine/catalogue.h"
#include "engine/knownanswers.h"
#include <QVariant>
#include <memory>
#include <sqlite3.h>
#include <vector>

/// A table that a statement writes to.
struct WrittenTable {
    QString schema;
    QString table;
    bool rearranged = false; ///< rows come or go, or a column changes that an index of the catalogue holds
};

struct PreparedStatement {
    PreparedStatement() = default;
    ~PreparedStatement() { sqlite3_finalize(handle); }
    PreparedStatement(const PreparedStatement &) = delete;
    PreparedStatement &operator=(const PreparedStatement &) = delete;

    sqlite3_stmt *handle = nullptr;
    std::vector<WrittenTable> writes;
    QString uncounted; ///< see engine/countedwrites.h
    KnownAnswers known;
    bool inUse = false;
    quint64 lastUse = 0;
};

/// One use of a prepared statement; the connection keeps those that were used last. Its end resets the statement: one
/// that is left unfinished would keep every other writer out. Errors are thrown by kind, see `throwSqlError`.
class Statement {
public:
    Statement(Database &database, const QString &sql);
    ~Statement();
    Statement(const Statement &) = delete;
    Statement &operator=(const Statement &) = delete;

    Statement &bind(int place, const QVariant &value); ///< from 1
    Statement &bind(int place, qint64 value);
    Statement &bindAll(const QVariantList &values);
    bool step(); ///< false after the last row
    void reset(); ///< to run it again; bound values stay

    qint64 integer(int column) const { return sqlite3_column_int64(m_prepared->handle, column); }
    QVariant value(int column) const; ///< int or qint64, double, text or bytes, as the file holds it
    QVariant value(int column, FieldType type) const; ///< in the type's own C++ type
    int columnCount() const { return sqlite3_column_count(m_prepared->handle); }

    sqlite3_stmt *handle() const { return m_prepared->handle; }
    const std::vector<WrittenTable> &writes() const { return m_prepared->writes; }
    const QString &uncounted() const { return m_prepared->uncounted; }
    KnownAnswers &known() { return m_prepared->known; }

private:
    Database &m_database;
    PreparedStatement *m_prepared;
    std::unique_ptr<PreparedStatement> m_own; ///< for this use alone, when the kept one runs further up
};

/// Throws the connection's last error: its kind, the words that code and users know, the file's name.
[[noreturn]] void throwSqlError(Database &database, int code, const QString &sql = {});
/// The same for SQLite's result on another connection to `file`.
[[noreturn]] void throwSqlError(int code, const QString &detail, const QString &file, const QString &sql = {});
