#pragma once

#include "ledger/booking.h"
#include <QHash>
#include <optional>

/// The documents that the books have.
class BookedDocuments {
public:
    struct Booked {
        int entry = 0;
        QString number{};
        int contractor = 0;
        QDate issued;
        Currency gross;
        bool isSale = false;
    };

    BookedDocuments() { readNew(); } ///< of the current firm
    void readNew(); ///< those that came since, from whomever

    /// With its number, day of issue and contractor, of whatever amount.
    bool hasLike(const EntryToBook &entry) const;
    bool has(const EntryToBook &entry, Currency gross) const; ///< the same, also by its VAT and its day of sale
    bool hasFromAnybody(const EntryToBook &entry, Currency gross) const; ///< while its contractor isn't known yet
    /// One that has the number, but another day, amount or buyer: it may be what the document was before somebody
    /// corrected it, here or in its own program. Or one of the same day and contractor whose number is only written in
    /// another way, or in part where the amount is the same, too.
    std::optional<Booked> earlierState(const EntryToBook &entry, Currency gross) const;

    static QDate issuedOn(const EntryToBook &entry);
    static bool areStatesOfOne(const EntryToBook &one, const EntryToBook &other); ///< in the same sense
    static bool areAlike(const EntryToBook &one, const EntryToBook &other);

private:
    QHash<QString, QList<Booked>> m_booked; ///< by their numbers
    QHash<std::pair<int, QDate>, QList<Booked>> m_ofDay; ///< by their contractors and days of issue
    int m_last = 0; ///< "@I" of the newest one
};
