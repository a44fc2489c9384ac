#pragma once

#include "engine/catalogue.h"
#include <QVariant>
#include <memory>

class Connection;
class Database;
struct PreparedStatement;
struct sqlite3_stmt;

/// One use of an SQL text with its values; the connection keeps those that were prepared last. Its end resets the
/// statement: one that is left unfinished would keep every other writer out. Errors are thrown by kind.
class Statement {
public:
    Statement(Database &database, const QString &sql);
    Statement(Connection &connection, const QString &sql);
    ~Statement();
    Statement(const Statement &) = delete;
    Statement &operator=(const Statement &) = delete;

    Statement &bind(int place, const QVariant &value); ///< from 1
    Statement &bind(int place, qint64 value);
    Statement &bindAll(const QVariantList &values);
    bool step(); ///< false after the last row
    int run(); ///< to the end; answers the rows changed
    int runLater(); ///< the same, see `Database::execLater`; answers 1 where the count isn't known yet
    void reset(); ///< to run it again; bound values stay

    int columnCount() const;
    qint64 integer(int column) const;
    QVariant value(int column) const; ///< int or qint64, double, text or bytes, as it is stored
    QVariant value(int column, FieldType type) const; ///< in the type's own C++ type
    /// Below 0 when this row's value comes before the other's in the order of a column, above 0 when behind.
    int compare(int column, const Statement &other) const;

    PreparedStatement &prepared() const { return *m_prepared; }
    sqlite3_stmt *handle() const { return m_row; } ///< the present row, for engine/typedcolumns.h

private:
    struct ServerRows;
    bool stepOnServer();

    Connection &m_connection;
    PreparedStatement *m_prepared;
    std::unique_ptr<PreparedStatement> m_own; ///< for this use alone, when the kept one runs further up
    sqlite3_stmt *m_row; ///< where the present row's values are read
    std::unique_ptr<ServerRows> m_server; ///< where a server answers
};

/// "[3,7]": many keys as one value, for `IN (SELECT value FROM json_each(?))`.
template <class Keys> QString jsonOf(const Keys &keys)
{
    QString list = QStringLiteral("[");
    for (const int key : keys) {
        if (list.size() > 1)
            list += u',';
        list += QString::number(key);
    }
    return list + u']';
}
