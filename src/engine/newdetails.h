#pragma once

#include "engine/store.h"

class Database;

/// Who types a new detail of a row that he doesn't edit himself, such as an item of a cash report: nothing is stored
/// yet that would show others that the row is in use.
class NewDetails {
public:
    NewDetails(Database &database, const QString &folder, const QString &table); ///< of the rows that have the details
    void begin(int row);
    void end();
    void refuseOthers(int row); ///< throws RecordLocked while somebody else types one there

private:
    Database &m_database;
    const QString m_table; ///< with its folder, for messages
    const qint64 m_place;
    const std::unique_ptr<Locks> m_locks;
    qint64 m_typed = 0;
};
