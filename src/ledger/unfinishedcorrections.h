#pragma once

#include "ledger/entrydetails.h"
#include "ledger/entrynumbers.h"

/// Corrections that a crash cut short. What was there before goes back when somebody opens the ledger, reads it whole
/// or begins to change an entry, and he is told.
class UnfinishedCorrections {
public:
    UnfinishedCorrections(QzTable &tblKsiega, EntryDetails &details, EntryNumbers &numbers);

    void tryTakeBack(); ///< for those who only read. It disturbs nobody: the next edit tries again.

private:
    QList<int> takeBack();

    QzTable &tblKsiega;
    EntryDetails &m_details;
    EntryNumbers &m_numbers;
};
