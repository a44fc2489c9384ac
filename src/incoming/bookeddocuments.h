#pragma once

#include "ledger/booking.h"
#include <QHash>

/// The documents that the books have, by number, day of issue and contractor, and with their gross amounts.
class BookedDocuments {
public:
    BookedDocuments(); ///< of the current firm

    bool hasLike(const EntryToBook &entry) const { return m_booked.contains(keyOf(entry)); } ///< of whatever amount
    bool has(const EntryToBook &entry, Currency gross) const { return m_booked.value(keyOf(entry)).contains(gross); }
    void add(const EntryToBook &entry, Currency gross) { m_booked[keyOf(entry)] << gross; }

    static QString keyOf(const EntryToBook &entry);

private:
    QHash<QString, QList<Currency>> m_booked;
};
