#pragma once

#include "assets/assettables.h"
#include "core/closedperiod.h"

/// How the write-offs of many assets go into the ledger.
enum class WriteOffDocuments { Joint, OneEach, None };

/// Whether a plan or write-off may take the place of `before`, when that much of the asset would be left.
bool WithinLimit(Currency before, Currency now, Currency plannedBookValue);

/// Write-offs, done and taken back month by month: a month takes along what is missing before it, and removing one
/// removes the later ones. All questions come first; then all is written, or nothing.
class AssetWriteOffs {
public:
    explicit AssetWriteOffs(const AssetTables &tables)
        : m_modes(tables.modes), tblST(tables.tblST), tblOperacST(tables.tblOperacST), tblAmortST(tables.tblAmortST)
    {
    }

    /// Writes off the month on which `tblAmortST` stands, and what is missing before it, and makes internal documents
    /// for what has none, one a month. Answers the last document, or 0; nothing when nothing was done.
    std::optional<int> WriteOffAsset(TrackMask mask);
    /// Takes back the write-offs of the current asset from that month on.
    void UndoAssetWriteOff(TRokMiesiac month, TrackMask mask);
    /// The same for all assets that `assets` shows.
    void UndoMonthWriteOffs(const QzTable &assets, TRokMiesiac month, TrackMask mask);
    /// Writes off a month of all assets that `assets` shows, and what is missing before it. What was written off
    /// already stays, and gets its document if it has none.
    void writeOffMonth(const QzTable &assets, TRokMiesiac month, WriteOffDocuments documents);

    /// Refuses to change what lies before a write-off of the current asset, or in a closed period.
    void CheckWriteOffLock(RowOperation operation, QDate date) const;
    void checkOperationLock(RowOperation action, OperationKind kind, QDate date) const;
    void CheckNoPendingOperation() const; ///< refuses while an operation is being typed in
    void WarnPlanNotCreated() const;
    bool isAnySeparate() const; ///< some asset has a tax track of its own
    /// What was written off in the period of work, in both tracks.
    std::pair<Currency, Currency> CurrentPeriodWriteOffs(int asset) const;
    /// What a row of `tblAmortST` or the register shows was changed by SQL.
    void showChangedPlan();

private:
    const AssetModes &m_modes;
    QzTable &tblST, &tblOperacST, &tblAmortST;
    mutable QHash<int, std::pair<Currency, Currency>> m_periodSums; ///< by asset
    mutable std::array<qint64, 4> m_periodState{-1}; ///< change of the table, year and months for which they hold
};
