#pragma once

#include "assets/assetbook.h"
#include "assets/ledgeramounts.h"
#include "core/closedperiod.h"
#include "core/datamodule.h"
#include "core/numbering.h"

/// What the module tells the window of a table beside the messages of every table.
namespace AssetMessage {
inline constexpr TableMessage StatusChanged{
    1140}; ///< an operation accepted the asset, disposed of it, or took that back
inline constexpr TableMessage PlanChanged{1141}; ///< the asset's sums and plan follow from something that was stored
inline constexpr TableMessage LedgerLinkChanged{1325}; ///< an item of equipment got or lost its ledger entry
} // namespace AssetMessage

/// How the write-offs of many assets go into the ledger.
enum class WriteOffDocuments { Joint, OneEach, None };

/// "491/BIU/7": classification, group and number; empty for the number 0.
QString BuildInventoryNumber(const QString &classification, const QString &group, int number);
/// "OT/1"; empty for the number 0.
QString OperationDocumentNumber(OperationKind kind, int number);

/// Whether a plan or write-off may take the place of `before`, when that much of the asset would be left.
bool WithinLimit(Currency before, Currency now, Currency plannedBookValue);

QString KstSymbol(const Dataset &kind); ///< the three digits of a row of RKST: "491"
/// Whether up to three digits name a group, subgroup or kind of the classification; "" does, too.
bool KstSymbolExists(const QString &symbol);
/// `table` shows only assets of these kinds; all for "".
void ShowKinds(QzTable &assets, const QString &symbol);

/// Fixed assets with their operations, documents, parts and write-offs, and the register of equipment.
///
/// An asset's operations make its value; from them its depreciation plan follows by itself, and with it all that the
/// card shows. Whoever stores an operation, or types into the plan, needs no further call. Write-offs are done and
/// taken back by the functions below; months that are written off never change.
class TSrDM : public DataModule {
public:
    TSrDM();

    QzTable tblST{*this, "tblST", "ST"};
    // Of the asset on which `tblST` stands.
    QzTable tblOperacST{*this, "tblOperacST", "OPERACST"};
    QzTable tblDokST{*this, "tblDokST", "DOKST"};
    QzTable tblCzesciST{*this, "tblCzesciST", "CZESCIST"};
    QzTable tblAmortST{*this, "tblAmortST", "AMORTST"};
    QzTable tblRodzKoST{*this, "tblRodzKoST", "RODZKOST"};
    QzTable tblOperDok{*this, "tblOperDok", "OPERDOK"}; ///< documents assigned to the current operation
    QzTable tblDokLKP{*this, "tblDokLKP", "DOKST"}; ///< a second view of the asset's documents, to choose them from

    QzTable tblWYP{*this, "tblWYP", "WYP"};

    QzTable tblGrupy{*this, "tblGrupy", "GRUPY"};
    QzTable tblLokal{*this, "tblLokal", "LOKAL"};
    QzTable tblOsoby{*this, "tblOsoby", "OSOBY"};
    QzTable tblMPK{*this, "tblMPK", "MPK"};
    QzTable tblGKST{*this, "tblGKST", "GKST"}; ///< the classification: groups, subgroups and kinds
    QzTable tblPGKST{*this, "tblPGKST", "PGKST"};
    QzTable tblRKST{*this, "tblRKST", "RKST"};

    bool ImportMode = false; ///< assets come from elsewhere: no questions about what they lack

    /// What was written off in the period of work, in both tracks.
    std::pair<Currency, Currency> CurrentPeriodWriteOffs(int asset) const;

    // --- Write-offs (writeoffs.cpp, writeoffdocuments.cpp). All questions come first; then all is written, or nothing.
    /// Writes off the month on which `tblAmortST` stands, and what is missing before it, and makes internal documents
    /// for what has none, one a month. Answers the last document, or 0; nothing when nothing was done.
    std::optional<int> WriteOffAsset(TrackMask mask);
    /// Takes back the write-offs of the current asset from that month on.
    void UndoAssetWriteOff(TRokMiesiac month, TrackMask mask);
    /// The same for all assets that `assets` shows.
    void UndoMonthWriteOffs(const QzTable &assets, TRokMiesiac month, TrackMask mask);
    /// Refuses to change what lies before a write-off of the current asset, or in a closed period.
    void CheckWriteOffLock(RowOperation operation, QDate date) const;
    /// Writes off a month of all assets that `assets` shows, and what is missing before it. What was written off
    /// already stays, and gets its document if it has none.
    void WriteOffMonth(const QzTable &assets, TRokMiesiac month, WriteOffDocuments documents);
    bool IsAnySeparate() const; ///< some asset has a tax track of its own
    void CheckNoPendingOperation() const; ///< refuses while an operation is being typed in
    /// What a row of `tblAmortST` or the register shows was changed by SQL.
    void showChangedPlan();

    // --- Documents from the ledger (ledgerlinks.cpp)
    QzTable tblKsiegaST{*this, "tblKsiegaST", "KSIEGA"}; ///< entries to choose from; see `ReopenLedgerEntryQuery`
    /// Offers the purchases or the sales of the year of work, the newest first; those of assets stand in a column of
    /// their own, too. Costs that the program itself reckoned were bought from nobody.
    void ReopenLedgerEntryQuery(AssetDocument kind, bool forAssets);
    /// Carries what was changed in a ledger entry over to the documents and equipment taken from it; but for amounts.
    void UpdateLinkedAssetDocuments(int entry);

private:
    // The card of an asset (assetcard.cpp)
    void bindCard();
    void cardTyped(const Field &field);
    void takeRateOfKind();
    void mirrorTracks();
    void reckonCard(Track track);
    void nameInventoryNumber();
    void warnOfSameNumber(const Field &number) const;
    void checkSet(const Field &set) const;
    int mainOfSet() const;
    void takeGroupOfSet();
    void checkCard();
    void numberAsset();
    void askAboutMethods() const;
    void refuseStatusChange() const;
    void refuseMethodChange() const;
    void cardStored();
    void accept();
    void moveSet() const;
    void checkDeleteAsset() const;

    // Operations (operations.cpp)
    void bindOperations();
    void newOperation();
    void operationKindChosen();
    void checkOperationLock(RowOperation action, OperationKind kind, QDate date) const;
    void checkOperation();
    void checkOperationOrder() const;
    bool changesBooks() const;
    void refuseBelowWrittenOff(RowOperation action) const;
    void CheckDisposalMonthWriteOff() const;
    void checkDeleteOperation() const;
    void WarnPlanNotCreated() const;

    // Documents of assets and operations (assetdocuments.cpp)
    void bindDocuments();
    void assignDocuments();
    void assignFreeDocuments(int asset, int operation);
    void documentChanges(RowOperation action, Currency amount);
    void assignmentChanges(Currency change);
    void restoreAssigned();

    void bindParts(); // and costs (assetparts.cpp)

    // Plan and write-offs typed into the list (writeoffrows.cpp)
    void bindWriteOffRows();
    void checkTypedMonth();
    void typedMonthStored();

    // Equipment (equipment.cpp)
    void bindEquipment();
    void nameEquipmentNumber();
    void numberEquipment();
    void checkEquipment();

    void bindDictionaries();
    void renewOldData(); // plansofold.cpp

    // What was taken from the ledger (ledgerlinks.cpp)
    void bindLedgerLinks();
    void warnOfCost() const;
    static Currency purchaseOf(const QzTable &ledger);
    void warnOfChangedPurchase(const QzTable &ledger) const;

    struct SetKey {
        int number = 0, group = 0;
        bool operator==(const SetKey &) const = default;
    };
    Currency m_purchaseBefore; ///< of assets, by the ledger entry that is being corrected
    QVariant m_rateOfKind; ///< what the KŚT of the card being typed proposed
    ColumnValues m_taxTrack; ///< of the card being typed, until it was no longer kept separately
    SetKey m_setBefore; ///< of the main part of a set that is being changed
    ColumnValues m_followingValue; ///< of the operation that has the document being stored
    bool m_typedValueStays = false; ///< of the operation whose documents are being changed
    bool m_accepted = false; ///< by its card, which is being stored
    bool m_planAnew = false; ///< method or periodicity of the card being stored are new
    struct AssignedBefore {
        int operation = 0; ///< whose correction is given up
        QList<int> documents;
        ColumnValues values;
    } m_before; ///< the correction of an operation began
    struct TypedMonth {
        TrackMask planned = NoTrack, done = NoTrack, removed = NoTrack;
    } m_typedMonth;
    mutable QHash<int, std::pair<Currency, Currency>> m_periodSums; ///< by asset
    mutable std::array<qint64, 4> m_periodState{-1}; ///< change of the table, year and months for which they hold
    TNr m_assetNumbers, m_equipmentNumbers;
};
