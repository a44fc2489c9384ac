#pragma once

#include "checks/agreeddeclarations.h"
#include "ledger/entrydetails.h"
#include "ledger/internalinvoices.h"

/// What is asked and completed before the current entry is stored. What follows from it is written with it, by
/// `EntryDetails`.
class PostChecks {
public:
    PostChecks(CurrentEntry &entry, const EntryDetails &details, AgreedDeclarations &agreed,
               InternalInvoices &invoices);

    void beforePost();
    void refuseTypedMeanwhile() const;

private:
    void checkStocktaking() const;
    void checkRateKnown() const;
    void checkPeriodOpen() const;
    void completeDates();
    void checkVatDate() const;
    void askAboutFarRates() const;
    void askAboutMissing() const;
    void askAboutDroppedPayments() const;
    void askAboutSameDocument();
    void askAheadForStoring() const;
    void warnOfFarmersDocuments() const;
    void completeStored();

    CurrentEntry &m_entry;
    const EntryDetails &m_details;
    AgreedDeclarations &m_agreed;
    InternalInvoices &m_invoices;
    QzTable &tblKsiega;
    int m_ofSameNumber = 0; ///< entries, when its user was asked about them
};
