#pragma once

#include "core/numbering.h"
#include "entries/currententry.h"

/// Internal invoices: the buyer of goods and services from abroad issues one to himself, numbered by a definition.
class InternalInvoices {
public:
    InternalInvoices(CurrentEntry &entry, QzTable &tblFWewType);

    bool mayHaveInternalInvoice() const; ///< the firm settles the entry's VAT and issues an invoice to itself
    void issueInternalInvoice(); ///< of the stored entry, with its number; throws without a definition
    void issueInternalInvoiceOf(int entry); ///< the same for any entry, without a window

    // --- Before the current entry is stored
    void askForInvoice();
    /// Gives the number, unless the entry has one already. Where it moved to another month, it gets one of that.
    void completeNumber();

private:
    void invoiceTyped();
    bool keepsNumber() const;
    void number(QzTable &entry);

    CurrentEntry &m_entry;
    QzTable &tblKsiega, &tblFWewType;
    TNr m_numbers;
};

inline constexpr int internalInvoice = 261; ///< as it is printed
void registerInternalInvoice(); ///< among the documents that are printed from layouts
