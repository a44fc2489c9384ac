#pragma once

#include "assets/assetbook.h"
#include "core/session.h"
#include "core/typedrows.h"

// What random stories of assets ask for.

/// What no write-off takes of an asset that was disposed of; none while it is in the books.
inline std::optional<Currency> restOfAsset(int asset)
{
    const QList<Row> disposals =
        StoredRows("OPERACST", R"("@I_ST"=?1 AND "Rodzaj">=?2)", {asset, int(OperationKind::Liquidation)});
    return disposals.isEmpty() ? std::nullopt : std::optional(AssetBook(asset).remainderAfter(disposals.first()).rest);
}

/// Neither the closed period nor a write-off holds the value of the asset any more.
inline QDate firstOpenDay(int asset)
{
    const Row card = AssetBook(asset).card();
    return std::max({GeneralCloseDate().addDays(1), card["Ostatni odpis"].asDate(), card["Ostatni odpis P"].asDate(),
                     card["Data przyjecia"].asDate()});
}
