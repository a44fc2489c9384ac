#pragma once

#include "ledger/entryrates.h"
#include "ledger/proposals.h"
#include "ledger/typedback.h"

/// What is typed into the current entry: one rule completes it (proposals.h), and its details follow.
class TypedEntry {
public:
    TypedEntry(CurrentEntry &entry, EntryDetails &details, EntryRates &rates, TypedBack &typedBack);

    void beginEdit();
    // Before it is stored, what was left out:
    void completeDates();
    void completeStored(); ///< and what follows from the rest
    /// Another date than the one just typed: the dates that followed that one follow again.
    void correctEntryDate(QDate date);
    /// A copy is of the same kind and about the same, but its dates are new.
    void beginCopy();
    Choices vatModes() const; ///< the ways of settling its VAT that may be chosen

private:
    void fieldTyped(TypedField what);
    void correctedTyped();
    void vatModeTyped();
    void dueDateTyped();

    EntryFields complete(TypedField what, const EntryFields &typed, const EntrySurroundings &around);
    EntryFields fields() const;
    void writeFields(const EntryFields &before, const EntryFields &now);
    EntrySurroundings surroundingsOf(const EntryFields &entry, TypedField typed) const;
    void markService(const EntryFields &entry, bool hasEuNumber);
    void tellTyped(TypedField what, const EntryFields &before, const EntryFields &now);

    void warnOfDefaults(TypedField what, const EntryFields &entry, const EntrySurroundings &around);
    void warnOfContractorRoles(const EntryFields &entry);
    void warnOfDueDate(TypedField what, const EntryFields &entry);
    void checkDueDate(const Field &due) const;
    void checkContractor(const Field &) const;

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    EntryRates &m_rates;
    TypedBack &m_typedBack;
    QzTable &tblKsiega;
    QSet<QString> m_toldOfRoles; ///< once for each contractor: the user may want it so
    int m_term = -1; ///< days until the entry being typed is due; -1 while that isn't agreed upon
    EntryFields m_before; ///< what its other fields follow from, until the next one is typed
    std::set<TypedField> m_typed; ///< since it was opened
    EntryFields m_beforeThat; ///< the same before the last one was typed
};
