#pragma once

#include "ledger/agreeddeclarations.h"
#include "ledger/currententry.h"

/// What speaks against editing or deleting an entry: closed periods and declarations, documents that hold its amounts.
class EditChecks {
public:
    EditChecks(CurrentEntry &entry, AgreedDeclarations &agreed);

    /// Before payments of entries are changed past `tblKsiega`: refuses and asks what an edit of them would. One that
    /// is being typed was asked about already. VAT that is settled by payments will be due on the days `paidOn`.
    void CheckPaymentsEdit(const QList<int> &entries, const QList<QDate> &paidOn = {});

private:
    void checkEdit();
    void checkPaymentsOf(int entry);
    void checkDelete();

    CurrentEntry &m_entry;
    AgreedDeclarations &m_agreed; ///< changed in this edit, or deletion of many, although they are closed
    QzTable &tblKsiega;
};

/// Whether VAT of the entry is due when it is paid.
bool isVatSettledByPayments(int entry);
/// Up to which day neither income nor VAT of an entry changes while only its payments and relief are typed; null for
/// none.
QDate keptWhilePaymentsAreTyped(int entry);
/// Throws when the entry belongs into the ledger window of the other kind.
void CheckVatWindow(const CurrentEntry &entry);
