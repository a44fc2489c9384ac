#pragma once

#include "ledger/agreeddeclarations.h"
#include "ledger/entrydetails.h"
#include "ledger/internalinvoices.h"

/// What is asked and completed before the current entry is stored. What follows from it is written with it, by
/// `EntryDetails`.
class PostChecks {
public:
    PostChecks(CurrentEntry &entry, const EntryDetails &details, AgreedDeclarations &agreed,
               InternalInvoices &invoices);

private:
    void beforePost(); ///< all of them, in their order
    void checkStocktaking() const;
    void checkRateKnown() const;
    void checkPeriodOpen() const;
    void completeDates();
    void askForVatDate() const;
    struct TypedVat {
        Currency positions, registers;
    };
    TypedVat typedVat() const;
    void askAboutTypedVat() const;
    void askAboutTypedVatDays() const;
    void askAboutServiceForUnion() const;
    QDate vatDay() const; ///< on which its VAT would be settled
    void askAboutFarDates() const;
    void askAboutFarRates() const;
    void askAboutUndeclaredVat() const;
    void askAboutPrivateBuyer() const;
    void askAboutLateRevenue() const;
    void askAboutMissingRevenue() const;
    void askAboutMissing() const;
    void askAboutRest() const;
    void askAboutDroppedPayments() const;
    void askAboutSameDocument();
    void refuseTypedMeanwhile() const;
    void askAheadForStoring() const;
    void askAboutCustomsVat() const;
    void askAboutAdvanceInUnion() const;
    void askAboutCorrectionsOfOthers() const;
    void warnOfFarmersDocuments() const;
    void completeStored();

    CurrentEntry &m_entry;
    const EntryDetails &m_details;
    AgreedDeclarations &m_agreed;
    InternalInvoices &m_invoices;
    QzTable &tblKsiega;
    int m_ofSameNumber = 0; ///< entries, when its user was asked about them
    std::optional<TypedVat> m_vatBefore; ///< when the edit began of an entry whose VAT is typed
    QDate m_vatDayBefore; ///< `vatDay` when the edit began, or when its user began to type the VAT
};
