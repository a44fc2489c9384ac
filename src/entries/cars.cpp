#include "entries/cars.h"

#include <algorithm>

Currency CarDeduction::of(Currency vat) const
{
    const Currency part = vat.share(percent, 100, 2);
    return limit ? std::min(part, *limit) : part;
}

CarDeduction carDeduction(QDate issued)
{
    if (issued < QDate(2014, 4, 1))
        return {60, 6000};
    return {50, {}};
}

std::vector<Position> carPositions(const CarDocument &d)
{
    const Currency netOfDeducted = d.deducted.share(100, percentOf(d.rate), 2);
    // The buyer who settles the VAT himself has its cost on his internal invoice.
    const bool buyerSettlesVat = d.kind == EntryKind::ServiceImport || d.kind == EntryKind::GoodsImport;
    const auto position = [&](Purpose purpose, Currency net, Currency vat) {
        return Position{.column = d.purchase ? fixedAssetColumn : d.costColumn,
                        .rate = d.rate,
                        .purpose = purpose,
                        .from = Position::From::Net,
                        .net = net,
                        .vat = vat,
                        .gross = net + vat};
    };
    std::vector<Position> positions{
        position(d.purpose, netOfDeducted, d.deducted),
        position(buyerSettlesVat ? Purpose::Bo : Purpose::Bl, d.net - netOfDeducted, d.vat - d.deducted)};
    std::erase_if(positions, [](const Position &p) { return p.net.isZero(); });
    return positions;
}

Currency vatAsCost(Purpose purpose, Currency vat, const Books &books)
{
    const bool inPart = purpose == Purpose::Bp || purpose == Purpose::Bl;
    return inPart && books.kind != Books::FullAccounting ? vat : 0;
}

Position positionOfVat(Currency cost, EntryKind kind, const Books &books, const ExchangeRate &exchange)
{
    const Position position{.column = otherCostsColumnOf(books.kind),
                            .eu = kind == EntryKind::EuAcquisition,
                            .settled = kind == EntryKind::Purchase}; // else the seller doesn't get it
    return changeAmount(position, Typed::Gross, cost, exchange);
}
