#pragma once

#include "checks/agreeddeclarations.h"
#include "entries/currententry.h"

/// What speaks against editing or deleting an entry: closed periods and declarations, documents that hold its amounts.
class EditChecks {
public:
    EditChecks(CurrentEntry &entry, AgreedDeclarations &agreed)
        : m_entry(entry), m_agreed(agreed), tblKsiega(entry.tblKsiega)
    {
    }

    void checkEdit();
    void checkDelete();
    void askAboutNewSummary() const; ///< of sales, made since the edit began
    // The same in the transaction that writes: others may have closed or used it while a question stood open.
    void refuseClosedMeanwhile() const;
    void refuseUsedMeanwhile() const; ///< before it is deleted

    /// Before payments of entries are changed past `tblKsiega`: refuses closed ones, and asks about internal documents
    /// with their VAT. One that is being typed was asked about already. Declarations are for the caller: income doesn't
    /// follow payments, and only some VAT does (`EntryDetails::VatDaysChangedBy`).
    void CheckPaymentsEdit(const QList<int> &entries);

private:
    CurrentEntry &m_entry;
    AgreedDeclarations &m_agreed; ///< changed in this edit, or deletion of many, although they are closed
    QzTable &tblKsiega;
};

/// Throws when the entry belongs into the ledger window of the other kind.
void CheckVatWindow(const CurrentEntry &entry);
