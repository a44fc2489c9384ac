#pragma once

#include "ledger/entrydetails.h"
#include <set>

/// The numbers of entries in the ledger ("Lp"), as entries come, move and go. How they are counted and kept stands in
/// ordinals.h.
class EntryNumbers {
public:
    EntryNumbers(EntryDetails &details, QzTable &tblKsiega);

    /// Numbers the entries of these days anew: after an import, or when the firm numbers otherwise. One that is posted
    /// or deleted by itself needs no call.
    void RenumberEntries(QDate from, QDate to);
    void RenumberIfDue(); ///< the year of work, when the firm's card was changed to number otherwise
    void ShowWritten(); ///< entries were written or deleted past the ledger's tables, which stay on their rows
    void show(); ///< entries may have got new ones; while one is being typed, only after its post
    void showMoved(); ///< after a post or delete: where others moved on with it

private:
    void numberTyped();

    EntryDetails &m_details;
    QzTable &tblKsiega;
    std::set<QDate> m_renumber; ///< days whose entries get new numbers with the row being written
    bool m_renumbered = false; ///< other entries got new numbers with the one being stored
};
