#include "assets/ledgeramounts.h"

#include "data/dm.h"
#include "entries/books.h"
#include "entries/storedrows.h"
#include <algorithm>

LedgerColumns ledgerColumns(AssetDocument kind, bool forAssets)
{
    const auto books = Books::Kind(DM().CurrentFirmValue("Ksiegowosc").toInt());
    if (kind == AssetDocument::Purchase) {
        const LedgerColumns costs{otherCostsColumnOf(books)};
        return forAssets ? costs | LedgerColumns{fixedAssetColumn} : costs;
    }
    if (books == Books::Ledger)
        return {otherRevenueColumn};
    if (books == Books::LumpSum)
        return {0, 1, 2, 3, 4, 5, 21, 22};
    return {19, 21};
}

std::optional<Currency> amountOf(int entry, AssetDocument kind, bool forAssets)
{
    const std::vector<Position> positions = plainPositionsOf(entry);
    LedgerColumns columns = ledgerColumns(kind, forAssets);
    if (columns.has(fixedAssetColumn)
        && std::ranges::any_of(positions, [](const Position &p) { return p.column == fixedAssetColumn; }))
        columns = {fixedAssetColumn}; // the rest is a cost at once
    const std::vector<bool> bookedBeside = vatBookedBeside(positions);
    std::optional<Currency> amount;
    for (std::size_t i = 0; i < positions.size(); ++i) {
        const Position &p = positions[i];
        if (!columns.has(p.column))
            continue;
        const bool costsVat = kind == AssetDocument::Purchase && !isDeducted(p.purpose);
        const Currency vat = costsVat && p.vatNotDeducted.isZero() ? p.vat : p.vatNotDeducted;
        amount = amount.value_or(Currency()) + p.net + (bookedBeside[i] ? Currency() : vat);
    }
    return amount;
}
