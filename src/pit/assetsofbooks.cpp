#include "pit/assetsofbooks.h"

#include "contractors/bookedpayments.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include <algorithm>

QStringList numbersOf(const QString &sql, const QVariantList &values)
{
    QStringList numbers;
    for (const auto &[number] : rowsOf<QString>(sql, values))
        numbers << number;
    return numbers;
}

QStringList boughtAssetsNotListed(const QString &folder, const DateSpan &days)
{
    if (!database().tableExists(folder, "DOKST"))
        return {};
    const QString firm = database().schema(folder);
    return numbersOf(QString(R"(SELECT DISTINCT k."Nr dowodu" FROM %1."KSIEGA" AS k
                    JOIN %1."KSIEGPOZ" AS p ON p."@IKsiega"=k."@I" AND p."Kolumna"=?3 AND p."Netto">0
                    JOIN (SELECT coalesce(nullif(e."@KorektaDoI",0),e."@I") AS "@IKsiega",sum(a."Netto") AS "Netto",
                            sum(a."Vat") AS "Vat"
                          FROM %1."KSIEGPOZ" AS a JOIN %1."KSIEGA" AS e ON e."@I"=a."@IKsiega"
                          WHERE a."Kolumna"=?3 GROUP BY 1) AS corrected ON corrected."@IKsiega"=k."@I"
                    WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND coalesce(k."Zaliczka",0)=0
                      AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d
                                     WHERE d."@I_KSIEGI"=k."@I" OR d."Nr dowodu"=k."Nr dowodu")
                      AND NOT EXISTS(SELECT 1 FROM %1."ST" AS s WHERE %2 OR %3) ORDER BY k."Nr dowodu")")
                         .arg(firm, isWorthPosition("s", "p", firm), isWorthPosition("s", "corrected", firm)),
                     {days.from, days.to, fixedAssetColumn});
}

QStringList purchaseCorrectionsNotTaken(const QString &folder, const DateSpan &days)
{
    if (!database().tableExists(folder, "DOKST"))
        return {};
    const QString firm = database().schema(folder);
    // "c" is what the correction "k" has in the column of assets, "p" a position of the purchase "e" of asset "s".
    return numbersOf(QString(R"(SELECT k."Nr dowodu" FROM (SELECT "@IKsiega",sum("Netto") AS "Netto",sum("Vat") AS "Vat"
                 FROM %1."KSIEGPOZ" WHERE "Kolumna"=?3 GROUP BY "@IKsiega" HAVING sum("Netto")<0) AS c
               JOIN %1."KSIEGA" AS k ON k."@I"=c."@IKsiega"
               WHERE k."Data wpisu" BETWEEN ?1 AND ?2
                 AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d
                                WHERE d."@I_KSIEGI"=k."@I" OR d."Nr dowodu"=k."Nr dowodu")
                 AND NOT EXISTS(SELECT 1 FROM %1."OPERACST" AS o
                                WHERE o."Rodzaj"=5 AND round(o."Wartosc"-c."Netto",2) BETWEEN coalesce(c."Vat",0) AND 0)
                 AND EXISTS(SELECT 1 FROM %1."KSIEGA" AS e
                   JOIN %1."KSIEGPOZ" AS p ON p."@IKsiega"=e."@I" AND p."Kolumna"=?3 AND p."Netto">0
                   JOIN %1."ST" AS s ON s."Data likwidacji" IS NULL
                     AND NOT round(s."Wartosc poczatkowa"-p."Netto"-c."Netto",2) BETWEEN 0 AND coalesce(p."Vat",0)
                     AND (EXISTS(SELECT 1 FROM %1."DOKST" AS d
                                 WHERE d."@I_ST"=s."@I" AND d."@I_KSIEGI"=e."@I" AND d."Rodzaj"=0)
                          OR (%2 AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d WHERE d."@I_ST"=s."@I" AND d."Rodzaj"=0)))
                   WHERE e."@I"=k."@KorektaDoI" OR (coalesce(k."@KorektaDoI",0)=0 AND e."@IKontrah"=k."@IKontrah"
                                                    AND e."Data wpisu"<=k."Data wpisu"))
               ORDER BY k."Data wpisu",k."@I")")
                         .arg(firm, isWorthPosition("s", "p", firm)),
                     {days.from, days.to, fixedAssetColumn});
}

namespace {

struct Disposal {
    QDate day;
    Currency price;
};
struct AssetSale {
    QString number;
    QDate day;
    Currency net, gross;
};

/// Those whose documents name no invoice of the ledger.
std::vector<Disposal> disposalsWithoutInvoice(const QString &firm, QDate from)
{
    std::vector<Disposal> found;
    for (const auto &[day, price] :
         rowsOf<QDate, Currency>(QString(R"(SELECT o."Data",o."WartoscSprz" FROM %1."OPERACST" AS o
                    WHERE o."Rodzaj" IN (6,7,8) AND o."Data">=?1
                      AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d
                                     JOIN %1."KSIEGA" AS k ON k."@I"=d."@I_KSIEGI" OR k."Nr dowodu"=d."Nr dowodu"
                                     WHERE d."@I_ST"=o."@I_ST" AND d."Rodzaj"=1) ORDER BY o."Data",o."@I")")
                                     .arg(firm),
                                 {from}))
        found.push_back({day, price});
    return found;
}

std::vector<AssetSale> salesWithoutAsset(const QString &firm, const DateSpan &days)
{
    std::vector<AssetSale> found;
    for (const auto &[number, day, net, gross] :
         rowsOf<QString, QDate, Currency, Currency>(QString(R"(SELECT k."Nr dowodu",k."Data wpisu",
                          (SELECT sum(p."Netto") FROM %1."KSIEGPOZ" AS p WHERE p."@IKsiega"=k."@I"),k."@PB"
                        FROM %1."KSIEGA" AS k
                        WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND k."SprzedazST"=1 AND coalesce(k."Zaliczka",0)=0 AND k."@PB">0
                          AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d WHERE d."Rodzaj"=1
                                         AND (d."@I_KSIEGI"=k."@I" OR d."Nr dowodu"=k."Nr dowodu"))
                        ORDER BY k."Data wpisu",k."@I")")
                                                        .arg(firm),
                                                    {days.from, days.to}))
        found.push_back({number, day, net, gross});
    return found;
}

} // namespace

/// Each disposal belongs to one sale: that of its price, else one of its month.
QStringList soldAssetsStillListed(const QString &folder, const DateSpan &days)
{
    if (!database().tableExists(folder, "DOKST"))
        return {};
    const QString firm = database().schema(folder);
    if (!hasRows(firm + R"(."ST" AS s WHERE s."@I" NOT IN (SELECT o."@I_ST" FROM )" + firm
                 + R"(."OPERACST" AS o WHERE o."Rodzaj" IN (6,7,8)))"))
        return {};
    std::vector<AssetSale> sales = salesWithoutAsset(firm, days);
    std::vector<Disposal> disposals = disposalsWithoutInvoice(firm, days.from);
    const auto take = [&](const auto &isOf) {
        std::erase_if(sales, [&](const AssetSale &sale) {
            const auto own = std::ranges::find_if(disposals, [&](const Disposal &one) { return isOf(sale, one); });
            const bool isFound = own != disposals.end();
            if (isFound)
                disposals.erase(own);
            return isFound;
        });
    };
    take([](const AssetSale &sale, const Disposal &one) { return one.price == sale.net || one.price == sale.gross; });
    take([](const AssetSale &sale, const Disposal &one) {
        return one.day.month() == sale.day.month() && one.day.year() == sale.day.year();
    });
    QStringList numbers;
    for (const AssetSale &sale : sales)
        numbers << sale.number;
    return numbers;
}
