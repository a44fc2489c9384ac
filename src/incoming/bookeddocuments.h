#pragma once

#include "ledger/booking.h"
#include <QHash>

/// The documents that the books have, by number, day of issue and contractor, and with their gross amounts.
class BookedDocuments {
public:
    BookedDocuments() { readNew(); } ///< of the current firm
    void readNew(); ///< those that came since, from whomever

    bool hasLike(const EntryToBook &entry) const { return m_booked.contains(keyOf(entry)); } ///< of whatever amount
    bool has(const EntryToBook &entry, Currency gross) const { return m_booked.value(keyOf(entry)).contains(gross); }

    static QString keyOf(const EntryToBook &entry);

private:
    QHash<QString, QList<Currency>> m_booked;
    int m_last = 0; ///< "@I" of the newest entry
};
