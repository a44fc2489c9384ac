#pragma once

#include "checks/closedperiods.h"
#include "checks/duplicates.h"
#include "checks/internaldocuments.h"
#include "checks/payments.h"
#include "checks/positions.h"
#include "core/datamodule.h"
#include "ledger/economicevents.h"
#include "ledger/entryevents.h"
#include "ledger/entrynumbers.h"
#include "ledger/internalinvoices.h"
#include "ledger/newentries.h"
#include "ledger/typedvatrows.h"
#include "ledger/undeductedvat.h"

/// The firm's books: ledger entries with their positions, VAT rows and payments, and the economic events that describe
/// them. Whoever adds or changes an entry does it through these tables; what follows from the typed fields is completed
/// by the module, and stored together with them or not at all:
///
///     auto &ledger = dataModule<TdtmKsiega>();
///     ledger.tblKsiega.EnsureOpen(); // opens its details too
///     ledger.tblKsiega.append();
///     ledger.tblKsiega["Rodzaj"] = int(EntryKind::Sale);
///     …
///     ledger.tblKsgPoz.append();
///     ledger.tblKsgPoz["Netto"] = 100; // VAT and gross follow
///     ledger.tblKsgPoz.post(); // totals, instalments and VAT rows are stored with it
///     ledger.tblKsiega.post(); // and so is its number in the ledger
///
/// Each subject has its rules in a class and file of its own, listed below. `bindEdit` has their order when an entry is
/// typed and stored.
class TdtmKsiega : public DataModule, public LedgerModes {
public:
    TdtmKsiega();

    QzTable tblKsiega{*this, "tblKsiega", "KSIEGA"};
    QzTable tblKsgPoz{*this, "tblKsgPoz", "KSIEGPOZ"}; ///< positions of the current entry
    QzTable tblKsgVat{*this, "tblKsgVat", "KSIEGVAT"}; ///< its VAT register rows, typed only in a VAT correction
    QzTable tblZdarzenie{*this, "tblZdarzenie", "ZDARZEN"}; ///< economic events
    QzTable tblRejestr{*this, "tblRejestr", "REJKS"}; ///< branches
    QzTable tblFWewType{*this, "tblFWewType", "DOCTYPE"}; ///< definitions of internal invoices
    QzTable tblZaliczkaKsg{*this, "tblZaliczkaKsg", "KSIEGA"}; ///< advance invoices and the invoices that settle them
    QzTable tblKsiegaL{*this, "tblKsiegaL", "KSIEGA"}; ///< purchases, to choose the one that is corrected

    EntryEvents entryEvents; ///< for modules above this one

    CurrentEntry current{tblKsiega, *this};
    EntryDetails details{current, tblKsgPoz, tblKsgVat};
    EntryNumbers numbers{details, tblKsiega};
    TypedBack typedBack{current};
    EntryRates rates{current, details, typedBack, tblKsgPoz};
    TypedEntry typed{current, details, rates, typedBack};
    NewEntries newEntries{current, typed, rates};
    InternalInvoices internalInvoices{current, tblFWewType};
    AgreedDeclarations agreedDeclarations;
    ClosedPeriods closedPeriods{current, agreedDeclarations};
    Duplicates duplicates{current};
    TypedPositions positions{current, details, rates, tblKsgPoz};
    PositionChecks positionChecks{current, tblKsgPoz};
    UndeductedVat undeductedVat{current, details, positions};
    TypedVatRows typedVatRows{current, details, tblKsgVat};
    EconomicEvents events{tblZdarzenie};

    /// Shows the positions as those of the current entry, or all positions by date for a list of its own.
    void BindPositionsToLedger();
    void UnbindPositions();

    // --- What other modules know by these names
    bool IsOpeningBalance() const { return current.IsOpeningBalance(); }
    bool IsSaleOrPurchase() const { return current.IsSaleOrPurchase(); }
    bool IsCurrencyVatInPln() const { return current.IsCurrencyVatInPln(); }
    QDate DefaultEntryDate() const { return newEntries.DefaultEntryDate(); }
    void CheckBookedPayments() const { ::CheckBookedPayments(tblKsiega); }
    void CheckPaymentLinks() { ::CheckPaymentLinks(details, current.id()); }
    void RefreshEntryRates() { rates.RefreshEntryRates(); }
    void BuildEntryVatRows(); ///< of what is typed, at once
    void SetPositionsChanged() { details.SetPositionsChanged(); }
    void RebuildVatRows(int entry) { details.RebuildVatRows(entry); }
    void RefreshPaymentSummary(int entry) { details.RefreshPaymentSummary(entry); }
    PitDebtDocuments PitDebtDocumentsOfEntry(int entry) const { return ::PitDebtDocumentsOfEntry(entry); }
    void RenumberEntries(QDate from, QDate to) { numbers.RenumberEntries(from, to); }
    int AddZdarzenie(const QString &text) { return events.AddZdarzenie(text); }

    void firmChanged() override { newEntries.firmChanged(); }
    void labelColumns(); ///< by whether the firm pays VAT, which its card may have changed since
    void finishPutOff() override { tblKsiega.takeBackEditedRows(); }

private:
    void bindEdit();
    void bindDelete();
    void bindPosition();
    void refuseWrong() const;
    void refuseUsed() const;
    void bindViews();
    QObject m_dates; ///< follows the session's
};
