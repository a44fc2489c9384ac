#include "entries/cars.h"

#include "base/errors.h"
#include "base/formats.h"
#include "core/opendatabase.h"
#include "data/codes.h"
#include "engine/statement.h"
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

QHash<int, int> purposesBesideCars(QDate from, QDate to)
{
    Statement rows(database(),
                   R"(
        SELECT p."@IKsiega", min(p."Cel"), max(p."Cel"), k."Lp", k."Data wpisu", k."Nr dowodu"
        FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
        WHERE p."Cel" IN )"
                       + deductedPurposes.sql() + R"(
          AND p."@IKsiega" IN (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Cel"=4 AND "Data Vat" BETWEEN ? AND ?)
        GROUP BY p."@IKsiega", k."Lp", k."Data wpisu", k."Nr dowodu")");
    rows.bindAll({from, to});
    QHash<int, int> purposes;
    while (rows.step()) {
        if (rows.integer(1) != rows.integer(2))
            throw Error("Wpis:\r- lp.: " + rows.value(3).toString()
                        + "\r- data wpisu: " + formatDate(rows.value(4, FieldType::Date).toDate())
                        + "\r- nr dowodu: " + rows.value(5).toString()
                        + "\rma pozycje z różnymi celami zakup SO/SM.\r\r"
                          "Przy aktualnym ustawieniu sposobu obliczania podstawy netto (menu "
                          "\"Ustawienia-Konfiguracja-Księga-Całe netto od ...\") takie wpisy nie są dozwolone.");
        purposes[int(rows.integer(0))] = int(rows.integer(1));
    }
    return purposes;
}
