#pragma once

#include "ledger/entrydetails.h"
#include "ledger/entryrules.h"

/// Documents take their way of settling VAT from the contractor's card when they are typed. When the card is put right
/// later, the user is asked whether those of open periods follow.
class CardChanges {
public:
    CardChanges(CurrentEntry &entry, EntryDetails &details);

private:
    struct Card {
        int contractor = 0;
        bool paysVat = true;
        std::optional<int> vatMode; ///< "Kiedy vat"

        bool operator==(const Card &) const = default;
    };
    std::optional<int> modeFollowing(const Card &now, const Books &books, const EntryFields &entry) const;
    void follow(const Card &now, const QString &name);

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    std::optional<Card> m_before; ///< of the card being posted, when this differs
};
