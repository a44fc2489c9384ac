#pragma once

#include "engine/catalogue.h"
#include <QHash>
#include <vector>

class Database;
struct PreparedStatement;

/// Modules ask for a firm's name, then for its tax number, then for its address. A server is asked once, for the whole
/// row; for its long columns, and for "@UC", which changes all the time, only where a statement wants one of them.
class WholeRows {
public:
    struct Part {
        QString sql; ///< of the whole row; "" when a statement asks for something else
        std::vector<int> places; ///< in it, of the columns that are wanted
    };
    Part partOf(Database &database, const PreparedStatement &statement);
    void forget() { m_columns.clear(); } ///< another folder may get the schema

private:
    QHash<QString, QList<ColumnDef>> m_columns; ///< by table with its schema
};
