#pragma once

#include "checks/agreeddeclarations.h"
#include "entries/currententry.h"

/// What speaks against changing the current entry because its period is closed, which refuses, or a declaration that
/// holds it, which asks.
class ClosedPeriods {
public:
    ClosedPeriods(CurrentEntry &entry, AgreedDeclarations &agreed)
        : m_entry(entry), m_agreed(agreed), tblKsiega(entry.tblKsiega)
    {
    }

    void checkEdit();
    void checkPost();
    /// In the transaction that writes or deletes: others may have closed it while a question stood open.
    void refuseClosedMeanwhile() const;

    /// Before payments of entries are changed past `tblKsiega`: refuses closed ones, and asks about internal documents
    /// with their VAT. One that is being typed was asked about already. Declarations are for the caller: income doesn't
    /// follow payments, and only some VAT does (`EntryDetails::vatDaysChangedBy`).
    void checkPaymentsEdit(const QList<int> &entries);

private:
    CurrentEntry &m_entry;
    AgreedDeclarations &m_agreed; ///< changed in this edit, or deletion of many, although they are closed
    QzTable &tblKsiega;
};
