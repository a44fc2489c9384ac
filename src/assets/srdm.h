#pragma once

#include "assets/assetcard.h"
#include "assets/equipment.h"
#include "assets/ledgerlinks.h"
#include "assets/operations.h"
#include "assets/writeoffrows.h"
#include "core/datamodule.h"

QString KstSymbol(const Dataset &kind); ///< the three digits of a row of RKST: "491"
/// Whether up to three digits name a group, subgroup or kind of the classification; "" does, too.
bool KstSymbolExists(const QString &symbol);
/// `table` shows only assets of these kinds; all for "".
void showKinds(QzTable &assets, const QString &symbol);

/// Fixed assets with their operations, documents, parts and write-offs, and the register of equipment.
///
/// An asset's operations make its value; from them its depreciation plan follows by itself, and with it all that the
/// card shows. Whoever stores an operation, or types into the plan, needs no further call. Write-offs are done and
/// taken back by the functions below; months that are written off never change.
///
/// Each subject has its rules in a class and file of its own, listed below the tables.
class TSrDM : public DataModule, public AssetModes {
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
    QzTable tblKsiegaST{*this, "tblKsiegaST", "KSIEGA"}; ///< entries to choose from; see `ReopenLedgerEntryQuery`

    AssetTables current{tblST, tblOperacST, tblDokST, tblCzesciST, tblAmortST, tblOperDok, tblDokLKP, *this};
    AssetWriteOffs writeOffs{current};
    AssetDocuments documents{current, writeOffs};
    AssetCards cards{current, writeOffs, documents};
    AssetOperations operations{current, writeOffs, documents};
    WriteOffRows writeOffRows{current, writeOffs};
    EquipmentRegister equipment{tblWYP, *this};
    LedgerLinks ledgerLinks{current, tblWYP, tblKsiegaST};

    // --- What windows and other modules know by these names
    std::optional<int> WriteOffAsset(TrackMask mask) { return writeOffs.WriteOffAsset(mask); }
    void UndoAssetWriteOff(TRokMiesiac month, TrackMask mask) { writeOffs.UndoAssetWriteOff(month, mask); }
    void UndoMonthWriteOffs(const QzTable &assets, TRokMiesiac month, TrackMask mask)
    {
        writeOffs.UndoMonthWriteOffs(assets, month, mask);
    }
    void writeOffMonth(const QzTable &assets, TRokMiesiac month, WriteOffDocuments documents)
    {
        writeOffs.writeOffMonth(assets, month, documents);
    }
    std::pair<Currency, Currency> CurrentPeriodWriteOffs(int asset) const
    {
        return writeOffs.CurrentPeriodWriteOffs(asset);
    }
    bool isAnySeparate() const { return writeOffs.isAnySeparate(); }
    void ReopenLedgerEntryQuery(AssetDocument kind, bool forAssets)
    {
        ledgerLinks.ReopenLedgerEntryQuery(kind, forAssets);
    }
    void UpdateLinkedAssetDocuments(int entry) { ledgerLinks.UpdateLinkedAssetDocuments(entry); }

private:
    void bindDictionaries();
};
