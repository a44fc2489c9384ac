#pragma once

#include "assets/assetbook.h"
#include "core/numbering.h"
#include "core/qztable.h"
#include "core/tablewindow.h"

/// What the module tells the window of a table beside the messages of every table.
namespace AssetMessage {
inline constexpr TableMessage StatusChanged{
    1140}; ///< an operation accepted the asset, disposed of it, or took that back
inline constexpr TableMessage PlanChanged{1141}; ///< the asset's sums and plan follow from something that was stored
inline constexpr TableMessage LedgerLinkChanged{1325}; ///< an item of equipment got or lost its ledger entry
} // namespace AssetMessage

/// How windows and imports use the assets just now.
struct AssetModes {
    bool ImportMode = false; ///< assets come from elsewhere: no questions about what they lack
};

/// The tables in which assets are typed; all but the first one show what belongs to the asset on which that stands.
struct AssetTables {
    QzTable &tblST, &tblOperacST, &tblDokST, &tblCzesciST, &tblAmortST, &tblOperDok, &tblDokLKP;
    const AssetModes &modes;
};

/// "491/BIU/7": classification, group and number; empty for the number 0.
QString BuildInventoryNumber(const QString &classification, const QString &group, int number);
