#pragma once

#include <QString>

class Database;
class Store;

/// For a SELECT that a user wrote. While it lives, this computer's SQLite answers it, also where the tables lie on a
/// server: the columns that it reads are fetched before. So it means the same in both places, and the server runs
/// nothing that somebody typed. Nothing else may be read or written meanwhile. With files it does nothing.
class RowsHere {
public:
    RowsHere(Database &database, const QString &select);
    ~RowsHere();
    RowsHere(const RowsHere &) = delete;
    RowsHere &operator=(const RowsHere &) = delete;

private:
    void end();

    Database &m_database;
    Store *m_server; ///< null: there is nothing to end
};
