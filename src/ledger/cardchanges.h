#pragma once

#include "core/messages.h"
#include "ledger/entrydetails.h"
#include "ledger/entryrules.h"

/// Documents take their way of settling VAT from the firm's method and the contractor's card when they are typed, and
/// services between taxpayers of the EU their mark from the latter. When one of these cards is put right later, the
/// user is asked whether those of open periods follow.
class CardChanges {
public:
    CardChanges(CurrentEntry &entry, EntryDetails &details);

private:
    struct Card {
        int contractor = 0;
        bool paysVat = true;
        std::optional<int> vatMode; ///< "Kiedy vat"
        bool hasEuNumber = false;
        bool isPrivate = false; ///< without a tax number, and no VAT payer

        bool operator==(const Card &) const = default;
    };
    struct Entry : EntryFields {
        bool isEuService = false;
        Card card; ///< of its contractor, as it is now
        std::optional<int> vatModeOfEvent;
        int corrected = 0; ///< the document that it corrects
    };
    struct Changes {
        QList<std::pair<int, ColumnValues>> entries;
        QStringList lines; ///< that name them
    };
    struct AskedEntries {
        QString condition; ///< on KSIEGA "k"
        QVariantList values;
        bool onlyWithVat = false; ///< that is settled otherwise then
    };
    /// What changes in an entry, when the open ones before it follow.
    using ChangesOf = std::function<ColumnValues(const Entry &entry, const Changes &open)>;

    static Card cardOf(const std::function<QVariant(const char *column)> &column);
    static int proposedVatMode(const Entry &entry, const Card &card, const Books &books);
    ColumnValues changesByCard(const Entry &entry, const Books &books) const;
    static ColumnValues changesByMethod(const Entry &entry, const Changes &open, const Books &before, const Books &now);
    void followContractor(const Card &now, const QString &name);
    void followMethod(const Books &before, const Books &now);
    void changeTyped(const ChangesOf &changesOf);
    void changeStored(const AskedEntries &entries, const ChangesOf &changesOf, const QString &card, Answer proposed);
    std::pair<Changes, Changes> changesOfStored(const AskedEntries &entries,
                                                const ChangesOf &changesOf) const; ///< open and closed ones

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    std::optional<Card> m_before; ///< of the card being posted, when this differs
    std::optional<Books> m_booksBefore; ///< the firm's, while its card is being posted
};
