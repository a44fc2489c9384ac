#pragma once

#include "database/replacement.h"
#include "engine/database.h"
#include <set>

/// A copy of the open database's general tables, in which an import works until it takes their place. Firms come in one
/// by one: copies of those that exist, and new ones. The program must have the database alone and no table open.
class DatabaseDraft {
public:
    DatabaseDraft();

    Database &operator*() const { return *m_database; }
    Database *operator->() const { return m_database.get(); }

    QString firmFolder(int firm) const;
    void takeFirm(int firm); ///< with its tables as they are, unless it is in the draft already
    void makeFirm(int firm); ///< with the files that a new one starts with
    bool isFree(int firm) const; ///< no folder is called so, or it goes
    void removeFirms(); ///< all of them, with the owners and everything that tells of either

    /// All or nothing. No firm is current afterwards, and the database is to be opened anew.
    void putInPlace();

private:
    Replacement m_replacement;
    std::unique_ptr<Database> m_database;
    std::unique_ptr<UsesCountedByHand> m_uses; ///< all are counted anew at the end
    std::set<int> m_taken;
    std::set<int> m_made;
    std::set<int> m_removed;
};
