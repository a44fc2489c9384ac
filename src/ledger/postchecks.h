#pragma once

#include "ledger/agreeddeclarations.h"
#include "ledger/internalinvoices.h"

/// What is asked and completed before the current entry is stored. What follows from it is written with it, by
/// `EntryDetails`.
class PostChecks {
public:
    PostChecks(CurrentEntry &entry, AgreedDeclarations &agreed, InternalInvoices &invoices);

private:
    void beforePost(); ///< all of them, in their order
    void checkStocktaking() const;
    void checkRateKnown() const;
    void checkPeriodOpen() const;
    void completeDates();
    void askForVatDate() const;
    void askAboutFarDates() const;
    void askAboutMissing() const;
    void askAboutRest() const;
    void askAboutSameDocument() const;
    void warnOfFarmersDocuments() const;
    void completeStored();

    CurrentEntry &m_entry;
    AgreedDeclarations &m_agreed;
    InternalInvoices &m_invoices;
    QzTable &tblKsiega;
};
