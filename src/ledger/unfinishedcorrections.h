#pragma once

#include "ledger/entrydetails.h"
#include "ledger/entrynumbers.h"

/// Corrections that a crash cut short. What was there before goes back when somebody opens the ledger, reads it whole
/// or begins to change an entry, and he is told.
class UnfinishedCorrections {
public:
    UnfinishedCorrections(QzTable &tblKsiega, EntryDetails &details, EntryNumbers &numbers);

    void checkCurrent(); ///< before the current entry is edited or deleted
    void tryTakeBack(); ///< for those who only read. It disturbs nobody: the next edit tries again.

private:
    void askAboutCutOff(int entry) const;
    /// The wanted entry's also where somebody was cut off who may come back: he is told that it has changed.
    QList<int> takeBack(int wanted);

    QzTable &tblKsiega;
    EntryDetails &m_details;
    EntryNumbers &m_numbers;
};
