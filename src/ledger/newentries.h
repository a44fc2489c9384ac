#pragma once

#include "ledger/typedentry.h"

/// What a new entry starts with, before anything is typed.
class NewEntries {
public:
    NewEntries(CurrentEntry &entry, TypedEntry &typed, EntryRates &rates);

    void begin();
    /// The day of the entry before, as long as it is one of the period that the user works on and he set no other day
    /// of work since.
    QDate DefaultEntryDate() const;
    void firmChanged() { m_lastPosted = {}; }

private:
    CurrentEntry &m_entry;
    TypedEntry &m_typed;
    EntryRates &m_rates;
    QzTable &tblKsiega;
    QDate m_lastPosted, m_postedOn; ///< the date of the entry stored last, and the day of work then
};
