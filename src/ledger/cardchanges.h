#pragma once

#include "ledger/entrydetails.h"
#include "ledger/entryrules.h"

/// Documents take their way of settling VAT from the contractor's card when they are typed, and so do services between
/// taxpayers of the EU their mark. When the card is put right later, the user is asked whether those of open periods
/// follow.
class CardChanges {
public:
    CardChanges(CurrentEntry &entry, EntryDetails &details);

private:
    struct Card {
        int contractor = 0;
        bool paysVat = true;
        std::optional<int> vatMode; ///< "Kiedy vat"
        bool hasEuNumber = false;

        bool operator==(const Card &) const = default;
    };
    struct Entry : EntryFields {
        bool isEuService = false;
    };
    struct Changes {
        QList<std::pair<int, ColumnValues>> entries;
        QStringList lines; ///< that name them
    };
    ColumnValues changesOf(const Entry &entry, const Card &now, const Books &books) const;
    void changeTyped(const Card &now, const Books &books);
    std::pair<Changes, Changes> changesOfStored(const Card &now, const Books &books) const; ///< open and closed ones
    void follow(const Card &now, const QString &name);

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    std::optional<Card> m_before; ///< of the card being posted, when this differs
};
