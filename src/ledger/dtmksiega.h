#pragma once

#include "contractors/dtmplatnosc.h"
#include "contractors/summary.h"
#include "core/datamodule.h"
#include "core/detailrows.h"
#include "core/numbering.h"
#include "core/writeout.h"
#include "data/currencies.h"
#include "ledger/carpositions.h"
#include "ledger/closeddeclarations.h"
#include "ledger/detailsbefore.h"
#include "ledger/entryrules.h"
#include "ledger/positions.h"
#include "ledger/storedrows.h"
#include "ledger/vatperiods.h"
#include <set>

/// What the ledger tells the window of `tblKsiega` beside the messages of every table, each after the change.
namespace LedgerMessage {
inline constexpr TableMessage DueDateChanged{1131};
inline constexpr TableMessage KindChanged{1132};
inline constexpr TableMessage VatModeChanged{1135}; ///< or the date of the modes "inna data"
inline constexpr TableMessage DetailsChanged{1142}; ///< positions or VAT; see `SetPositionsChanged`
inline constexpr TableMessage CurrencyChanged{1155};
inline constexpr TableMessage PositionEdit{1165}; ///< before it starts: a veto ends it
inline constexpr TableMessage RateChanged{1168};
inline constexpr TableMessage NoInternalInvoiceType{1169};
inline constexpr TableMessage ContractorChanged{1170};
inline constexpr TableMessage EntryDateChanged{1173};
inline constexpr TableMessage ContractorCleared{1179};
inline constexpr TableMessage VatInPlnChanged{1182}; ///< or changed back, when that was refused
} // namespace LedgerMessage

/// The internal documents that take unpaid costs of an entry back.
struct PitDebtDocuments {
    QString list; ///< a line for each; "" when there are none
    QDate last;
    QString number; ///< of the entry
    QDate entered;
};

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
class TdtmKsiega : public DataModule, public WritesOut {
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

    // --- Set by windows and imports
    /// Which ledger window shows `tblKsiega`, that of a VAT payer or the other one: entries of the other kind can't be
    /// edited in it. Without a window the entry's date decides.
    std::optional<bool> VatWindowActive;
    /// The next edit is for the payments alone: then their closing date counts. Ends with the edit.
    bool PaymentsEditMode = false;
    bool ImportMode = false; ///< entries come from elsewhere: no warnings about defaults and amounts
    bool ImportMarksInternalInvoices = false; ///< then those that need an internal invoice get one unasked
    int ImportInternalInvoiceCount = 0;

    // --- What may be chosen for the current entry, in the order of the list
    Choices Kinds() const;
    Choices Columns() const;
    Choices Rates() const;
    Choices Purposes() const;
    Choices EuMarks() const;
    Choices VatModes() const;
    Choices VatRowKinds() const;

    // --- The current entry
    EntryKind Kind() const;
    bool IsOpeningBalance() const;
    QDate RateDay() const; ///< on whose VAT rates it is reckoned
    bool IsSaleOrPurchase() const; ///< a plain one, "S" or "Z"
    bool IsCurrencyVatInPln() const; ///< its VAT is paid in zł, with instalments of its own
    bool IsVatLedger() const; ///< it is kept as that of a VAT payer
    bool HasPositions() const;
    /// Throws when its payments are in a cash report or set off: then most of it can't be changed any more.
    void CheckBookedPayments() const;
    void CheckPaymentLinks(); ///< of the entry whose edit begins; what it was paid with may be gone
    /// Reads the central bank's rates of the entry's days. Its amounts in zł follow.
    void RefreshEntryRates();
    /// Makes the VAT rows follow what is typed at once, not only when the entry is stored: for the page that shows
    /// them.
    void BuildEntryVatRows();
    QList<ColumnValues> CopyPositions() const; ///< for another entry of this firm
    void PastePositions(const QList<ColumnValues> &copied); ///< into a new entry, amounts as they are
    /// It gets positions that were reckoned elsewhere, all with this contract; 0 for none.
    void AddPositions(const std::vector<Position> &positions, int contract);
    void AddCar(const CarDocument &car, int branch, int contract);
    /// Notes that its positions or VAT were changed: they are stored, and go back when the edit is given up.
    void SetPositionsChanged();
    QDate DefaultEntryDate() const; ///< of a new one
    /// Another date than the one just typed: the dates that followed that one follow again.
    void CorrectEntryDate(QDate date);
    PitDebtDocuments PitDebtDocumentsOfEntry(int entry) const;
    PayingDocument DocumentToPay() const; ///< as payments know it
    bool MayHaveInternalInvoice() const; ///< the firm settles its VAT and issues an invoice to itself
    void IssueInternalInvoice(); ///< of the stored entry, with its number; throws without a definition
    void IssueInternalInvoiceOf(int entry); ///< the same for any entry, without a window

    void firmChanged() override { m_lastPosted = {}; }
    void finishPutOff() override; ///< what a crash left half corrected
    void writeOut() override; ///< numbers: see ledger/ordinals.h

    // --- All entries
    /// Before their payments are changed past `tblKsiega`: refuses and asks what an edit of them would. One that is
    /// being typed was asked about already. VAT that is settled by payments will be due on the days `paidOn`.
    void CheckPaymentsEdit(const QList<int> &entries, const QList<QDate> &paidOn = {});
    Books BooksOfFirm() const;
    /// Numbers the entries of these days anew: after an import, or when the firm numbers otherwise. One that is posted
    /// or deleted by itself needs no call.
    void RenumberEntries(QDate from, QDate to);
    void RenumberIfDue(); ///< the year of work, when the firm's card was changed to number otherwise
    // What follows from the details of a stored entry, for when they were changed past its tables.
    void storeSettled(int entry); ///< its totals, instalments, VAT rows and what is left to pay, from its positions
    void RebuildVatRows(int entry); ///< and their totals
    void RefreshPaymentSummary(int entry); ///< what is left to pay, and the VAT that is settled by payments
    void SettleOldPayments(int entry); ///< the same, but VAT of closed months stays as it was declared
    /// Of entries of the period of work that lost theirs, or never had any. Closed ones stay as they are.
    void CreateMissingInstalments();
    void ShowWritten(); ///< entries were written or deleted past its tables, which stay on their rows
    int AddZdarzenie(const QString &text); ///< a new economic event; answers its key
    /// Shows the positions as those of the current entry, or all positions by date for a list of its own.
    void BindPositionsToLedger();
    void UnbindPositions();

private:
    TdtmPlatnosc &payments() const { return dataModule<TdtmPlatnosc>(); }
    TdtmWaluty &currencies() const { return dataModule<TdtmWaluty>(); }

    void bindViews();
    void showCalculated(QzTable &entry) const;
    QString describe(int entry) const;

    // What is typed (entryfields.cpp)
    void bindEntryFields();
    void entryTyped(TypedField what);
    void detailsFollow(QDate dueBefore);
    EntryFields entryFields() const;
    void writeEntryFields(const EntryFields &before, const EntryFields &now);
    EntrySurroundings surroundingsOf(const EntryFields &entry, TypedField typed) const;
    void tellTyped(TypedField what, const EntryFields &before, const EntryFields &now);
    void takeAddress(int contractor);
    void warnOfDefaults(TypedField what, const EntryFields &entry, const EntrySurroundings &around) const;
    void warnOfContractorRoles(const EntryFields &entry) const;
    void warnOfDueDate(TypedField what, const EntryFields &entry);
    void checkDueDate(const Field &due) const;
    void checkContractor(const Field &) const;
    void refuseIfBooked(const QString &what) const;

    void checkCorrectedEntry(const Field &corrected) const;
    void vatModeTyped();
    void dueDateTyped();

    // Currencies (entryrates.cpp)
    void bindRates();
    bool isForeign() const;
    std::pair<int, QDate> ratesWanted() const;
    ExchangeRate rateOfEntry() const;
    void checkCurrency(const Field &currency) const;
    void checkRate(const Field &rate) const;
    void askAboutCurrencies(int ofContractor, int ofEntry) const;
    void checkVatInPln(const Field &inPln) const;
    void currencyTyped(const Field &);
    void rateTyped(const Field &typed);
    void vatInPlnTyped(const Field &inPln);
    void recalcAtRate(const ExchangeRate &before);

    // Positions (positionfields.cpp)
    void bindPositions();
    void positionTyped(const std::function<Position(const Position &)> &rule);
    void amountTyped(Typed which, const Field &amount);
    void columnTyped(const Field &column);
    void newPosition();
    int proposedColumn() const;
    void proposeRate();
    void useRate(VatRate rate);
    bool keepsFarmersRate() const;
    QVariant ofEvent(const char *column) const;
    QVariant ofContractor(const char *column) const;
    void checkPosition();
    void checkUntaxedInRegister() const;
    void keepSettled(VatRate rate);
    void askAboutMissingInPosition() const;
    void checkRateEra(VatRate rate) const;
    void positionStored();
    void warnOfAdvanceInLedger() const;
    Currency costOfVatBefore(Purpose now) const;
    void addCostOfVat(const Position &position);
    void correctCostOfVat(const Position &position, Currency cost);
    void checkAdvertisingLimit() const;

    // Typed VAT rows (vatcorrections.cpp)
    void bindVatRows();
    void checkVatRow() const;

    // The life of an entry (entrychecks.cpp)
    void bindEntryLife();
    void newEntry();
    void beginCopy();
    void checkEdit();
    void checkPost();
    void checkStocktaking() const;
    void checkRateKnown() const;
    void checkPeriodOpen() const;
    void completeStored();
    void checkVatWindow(QDate date) const;
    void askAboutDeclarations();
    void askAboutDeclarations(int entry, EntryKind kind, QDate entered);
    void askAboutBadDebts(int entry) const;
    void askAboutFarmersVat(int vatMode, int internalDocument) const;
    void checkPaymentsOf(int entry);
    void completeDates();
    void askAboutMissing() const;
    void askAboutRest() const;
    void askForVatDate() const;
    void askAboutFarDates() const;
    struct SameDocument {
        QString text; ///< "" when there is none
        bool exactly = false;
    };
    SameDocument sameDocument() const;
    void noteSameDocument() const;
    void askAboutSameDocument() const;
    void warnOfFarmersDocuments() const;
    QString keptDetails() const;
    void checkDelete();
    void refuseWhenBooked(const QString &refusal) const; ///< in a report, or set off against another document

    // Internal invoices (internalinvoices.cpp)
    void bindInternalInvoices();
    void internalInvoiceTyped();
    void askForInternalInvoice();
    bool keepsInternalInvoice(bool sameMonth) const;
    void numberInternalInvoice(QzTable &entry);

    // What is stored together (settling.cpp)
    void bindStoring();
    bool isTyped(int entry) const;
    Row decidingRow(int entry) const;
    Row storedRow(int entry) const;
    PayingDocument payingDocument(int entry, const Row &row) const;
    ColumnValues settle(int entry, const Row &row);
    ColumnValues settleVat(int entry, const Row &row) const;
    ColumnValues summary(const PaidDocument &document, const Payments &paid) const;
    void storeFollowing(int entry, const ColumnValues &values);
    void showFollowing(int entry, const ColumnValues &values);
    void paymentsWritten(const PayingDocument &document, bool closedVatStays = false);
    void settleTyped();
    void releaseAdvances();
    void refreshDetails();

    // What a stored entry keeps from earlier rules (earlierrules.cpp)
    bool staysOwedOnPayment(int entry, const Row &now) const;
    std::optional<DualAmount> paidBefore(int entry, const Row &now) const;

    // Corrections that are given up, or that a crash cut short (unfinished.cpp)
    void bindCorrections();
    void rememberDetails();
    void noteCorrection();
    bool isCorrectionNoted(int entry) const;
    void forgetCorrection(int entry);
    void restoreDetails(int entry, const DetailsBefore &before);
    QList<int> takeBackUnfinished();
    void tryTakeBack();

    // Numbers in the ledger (entrynumbers.cpp)
    void bindNumbers();
    void numberTyped();
    void showNumbers();
    bool areChosenByNumber() const; ///< some view has a condition on "Lp"

    // Economic events (economicevents.cpp)
    void bindEvents();
    void askAboutContractorsOfEvent();
    void passOnEventDefaults();

    bool m_completing = false; ///< the module itself writes into the entry being typed
    bool m_completingPosition = false; ///< … or into the position
    bool m_settling = false; ///< it brings the payments in line
    DetailsBefore m_before; ///< of the entry being typed
    std::pair<int, QDate> m_ratesOf; ///< currency and day whose rates the entry being typed has
    int m_term = -1; ///< days until the entry being typed is due; -1 while that isn't agreed upon
    /// The due date that the instalments of the entry being typed took over. Nothing: all are to take the one it has.
    std::optional<QDate> m_dueOfInstalments;
    QDate m_entered; ///< the day of entry that the other dates of the entry being typed know
    std::set<QDate> m_renumber; ///< days whose entries get new numbers with the row being written
    bool m_newPosition = false; ///< the one being stored
    Currency m_costOfVat; ///< what it had before this edit
    bool m_renumbered = false; ///< other entries got new numbers with the one being stored
    QVariant m_lastColumn; ///< of the position stored last in this entry
    QDate m_lastPosted; ///< the date of the entry stored last
    ColumnValues m_eventDefaults; ///< of the event being stored, those that changed
    TNr m_internalInvoices;
    std::set<ClosedDeclaration>
        m_agreedDeclarations; ///< changed in this edit, or deletion of many, although they are closed
};
