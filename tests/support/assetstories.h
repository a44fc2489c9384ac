#pragma once

#include "assets/assetbook.h"
#include "core/session.h"
#include "core/typedrows.h"

// What random stories of assets ask for.

/// What no write-off takes of an asset that was disposed of; none while it is in the books.
inline std::optional<Currency> restOfAsset(int asset)
{
    const QList<Row> disposals =
        storedRows("OPERACST", R"("@I_ST"=?1 AND "Rodzaj">=?2)", {asset, int(OperationKind::Liquidation)});
    if (disposals.isEmpty())
        return {};
    const AssetBook book(asset);
    const auto amount = [&](const char *column, Track track) {
        return book.card()[QString(column) + (track == TaxTrack ? " P" : "")].asCurrency();
    };
    const char *const value = "Wartosc zaktualizowana";
    // Taxes write off only a part of a dear car. When it is sold, the whole of it counts.
    const bool isSold = OperationKind(disposals.first()["Rodzaj"].asInteger()) == OperationKind::Sale;
    const Track track = isSold && amount(value, TaxTrack) < amount(value, BalanceTrack) ? BalanceTrack : TaxTrack;
    Currency rest = amount(value, track) - amount("Dotychczasowy odpis", track);
    for (const BookMonth &month : book.months())
        if (month.isMissing(track)) // still to be written off
            rest -= *month.tracks[track].plan;
    return rest;
}

/// Neither the closed period nor a write-off holds the value of the asset any more.
inline QDate firstOpenDay(int asset)
{
    const Row card = AssetBook(asset).card();
    return std::max({GeneralCloseDate().addDays(1), card["Ostatni odpis"].asDate(), card["Ostatni odpis P"].asDate(),
                     card["Data przyjecia"].asDate()});
}
