#include "pit/assetsofbooks.h"

#include "base/dates.h"
#include "base/formats.h"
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

/// Whether a document "d" came after its asset and changes nothing: none of its operations has it, or may have its
/// amount without it.
static QString isWithoutOperation(const QString &firm)
{
    return QString(R"((coalesce(d."@I_OPERACJI",0)=0
                       AND EXISTS(SELECT 1 FROM %1."OPERACST" AS a
                                  WHERE a."@I_ST"=d."@I_ST" AND a."Rodzaj"=0 AND a."Data"<d."Data")
                       AND NOT EXISTS(SELECT 1 FROM %1."OPERACST" AS a
                                      WHERE a."@I_ST"=d."@I_ST" AND a."Rodzaj" IN (0,3,5) AND d."Kwota">0
                                        AND a."Wartosc">=d."Kwota"
                                        AND NOT EXISTS(SELECT 1 FROM %1."OPERDOK" AS b WHERE b."@IOper"=a."@I"))))")
        .arg(firm);
}

/// Whether an asset "s" was accepted without documents from the ledger: then its value alone tells what it was bought
/// for. Those of later improvements tell nothing of that.
static QString hasNoPurchase(const QString &firm, const char *document = "1=1")
{
    return QString(R"(NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d LEFT JOIN %1."OPERACST" AS o ON o."@I"=d."@I_OPERACJI"
                                 WHERE d."@I_ST"=s."@I" AND coalesce(d."Rodzaj",0)=0 AND coalesce(o."Rodzaj",0)=0 AND %2))")
        .arg(firm, document);
}

namespace {

/// Whether one of the values is the sum of the amount and one of `others`, as when two invoices make an asset.
bool isPartOfValue(Currency amount, const std::vector<Currency> &values, const std::vector<Currency> &others)
{
    return std::ranges::any_of(values, [&](Currency value) {
        const Currency rest = value - amount;
        return std::ranges::binary_search(others, rest) && (rest != amount || std::ranges::count(others, rest) > 1);
    });
}

std::vector<Currency> amountsFrom(const QString &sql, const QVariantList &values = {})
{
    std::vector<Currency> amounts;
    for (const auto &[amount] : rowsOf<Currency>(sql, values))
        amounts.push_back(amount);
    std::ranges::sort(amounts);
    return amounts;
}

} // namespace

QStringList boughtAssetsNotListed(const QString &folder, const DateSpan &days)
{
    QStringList numbers;
    if (!database().tableExists(folder, "DOKST"))
        return numbers;
    const QString firm = database().schema(folder);
    const auto found = rowsOf<QString, Currency>(
        QString(R"(SELECT k."Nr dowodu",p."Netto" FROM %1."KSIEGA" AS k
                    JOIN %1."KSIEGPOZ" AS p ON p."@IKsiega"=k."@I" AND p."Kolumna"=?3 AND p."Netto">0
                    JOIN (SELECT coalesce(nullif(e."@KorektaDoI",0),e."@I") AS "@IKsiega",sum(a."Netto") AS "Netto",
                            sum(a."Vat") AS "Vat"
                          FROM %1."KSIEGPOZ" AS a JOIN %1."KSIEGA" AS e ON e."@I"=a."@IKsiega"
                          WHERE a."Kolumna"=?3 GROUP BY 1) AS corrected ON corrected."@IKsiega"=k."@I"
                    WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND coalesce(k."Zaliczka",0)=0
                      AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d
                                     WHERE (d."@I_KSIEGI"=k."@I" OR d."Nr dowodu"=k."Nr dowodu") AND NOT %6)
                      AND NOT EXISTS(SELECT 1 FROM %1."ST" AS s WHERE (%2 OR %3) AND %7)
                      AND NOT EXISTS(SELECT 1 FROM %1."OPERACST" AS o WHERE o."Rodzaj" IN (3,5) AND (%4 OR %5)
                                     AND NOT EXISTS(SELECT 1 FROM %1."OPERDOK" AS b WHERE b."@IOper"=o."@I"))
                    ORDER BY k."Nr dowodu",p."@I")")
            .arg(firm, isWorthPosition(R"(s."Wartosc poczatkowa")", "p", firm),
                 isWorthPosition(R"(s."Wartosc poczatkowa")", "corrected", firm),
                 isWorthPosition(R"(o."Wartosc")", "p", firm), isWorthPosition(R"(o."Wartosc")", "corrected", firm),
                 isWithoutOperation(firm), hasNoPurchase(firm, R"(d."@I_KSIEGI">0)")),
        {days.from, days.to, fixedAssetColumn});
    if (found.empty())
        return numbers;
    const std::vector<Currency> values =
        amountsFrom(QString(R"(SELECT s."Wartosc poczatkowa" FROM %1."ST" AS s WHERE s."Wartosc poczatkowa">0 AND %2)")
                        .arg(firm, hasNoPurchase(firm)));
    const std::vector<Currency> together =
        amountsFrom(QString(R"(SELECT sum("Wartosc poczatkowa") FROM %1."ST" GROUP BY "Data przyjecia"
                               HAVING count(*)>1
                               UNION SELECT sum("Wartosc poczatkowa") FROM %1."ST"
                               GROUP BY "Data przyjecia","Wartosc poczatkowa" HAVING count(*)>1)")
                        .arg(firm));
    const std::vector<Currency> bought = amountsFrom(
        QString(R"(SELECT "Netto" FROM %1."KSIEGPOZ" WHERE "Kolumna"=?1 AND "Netto">0)").arg(firm), {fixedAssetColumn});
    for (const auto &[number, net] : found)
        if (!numbers.contains(number) && !std::ranges::binary_search(together, net)
            && !isPartOfValue(net, values, bought))
            numbers << number;
    return numbers;
}

QStringList assetsWithDeductedVat(const QString &folder, const DateSpan &days)
{
    if (!database().tableExists(folder, "DOKST"))
        return {};
    QStringList found;
    for (const auto &[name, value, net] : rowsOf<QString, Currency, Currency>(
             QString(R"(SELECT s."Skrot",s."Wartosc poczatkowa",min(p."Netto") FROM %1."ST" AS s
                        JOIN %1."KSIEGPOZ" AS p ON p."Kolumna"=?3 AND p."Cel"=?4 AND p."Vat">0
                          AND round(s."Wartosc poczatkowa"-p."Netto"-p."Vat",2)=0
                          AND p."Data wpisu" BETWEEN ?1 AND ?2
                        WHERE s."Data likwidacji" IS NULL
                          AND round(s."Wartosc zaktualizowana"-s."Wartosc poczatkowa",2)=0
                          AND NOT EXISTS(SELECT 1 FROM %1."KSIEGPOZ" AS q
                                         WHERE q."Kolumna"=?3 AND (round(q."Netto"-s."Wartosc poczatkowa",2)=0
                                           OR (q."Cel"<>?4 AND round(q."Netto"+q."Vat"-s."Wartosc poczatkowa",2)=0)))
                        GROUP BY s."@I",s."Skrot",s."Wartosc poczatkowa" ORDER BY s."@I")")
                 .arg(database().schema(folder)),
             {days.from, days.to, fixedAssetColumn, int(Purpose::So)}))
        found << name + ' ' + formatAmount(value) + " (bez VAT " + formatAmount(net) + ')';
    return found;
}

QStringList purchaseCorrectionsNotTaken(const QString &folder, const DateSpan &days)
{
    if (!database().tableExists(folder, "DOKST"))
        return {};
    const QString firm = database().schema(folder);
    // "c" is what the correction "k" has in the column of assets, "p" a position of the purchase "e" that made "o", an
    // acceptance or improvement. What its user typed as a correction without documents can be this one.
    return numbersOf(QString(R"(SELECT k."Nr dowodu" FROM (SELECT "@IKsiega",sum("Netto") AS "Netto",sum("Vat") AS "Vat"
                 FROM %1."KSIEGPOZ" WHERE "Kolumna"=?3 GROUP BY "@IKsiega" HAVING sum("Netto")<0) AS c
               JOIN %1."KSIEGA" AS k ON k."@I"=c."@IKsiega"
               WHERE k."Data wpisu" BETWEEN ?1 AND ?2
                 AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d
                                WHERE (d."@I_KSIEGI"=k."@I" OR d."Nr dowodu"=k."Nr dowodu") AND NOT %3)
                 AND NOT EXISTS(SELECT 1 FROM %1."OPERACST" AS t
                                WHERE t."Rodzaj"=5 AND round(t."Wartosc"-c."Netto",2) BETWEEN coalesce(c."Vat",0) AND 0
                                  AND NOT EXISTS(SELECT 1 FROM %1."OPERDOK" AS a WHERE a."@IOper"=t."@I"))
                 AND EXISTS(SELECT 1 FROM %1."KSIEGA" AS e
                   JOIN %1."KSIEGPOZ" AS p ON p."@IKsiega"=e."@I" AND p."Kolumna"=?3 AND p."Netto">0
                   JOIN %1."OPERACST" AS o ON o."Rodzaj" IN (0,3) AND %2
                     AND (EXISTS(SELECT 1 FROM %1."DOKST" AS d
                                 WHERE d."@I_ST"=o."@I_ST" AND d."@I_KSIEGI"=e."@I" AND d."Rodzaj"=0)
                          OR NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d WHERE d."@I_KSIEGI"=e."@I"))
                   JOIN %1."ST" AS s ON s."@I"=o."@I_ST" AND s."Data likwidacji" IS NULL
                   WHERE e."@I"=k."@KorektaDoI" OR (coalesce(k."@KorektaDoI",0)=0 AND e."@IKontrah"=k."@IKontrah"
                                                    AND e."Data wpisu"<=k."Data wpisu"))
               ORDER BY k."Data wpisu",k."@I")")
                         .arg(firm, isWorthPosition(R"(o."Wartosc")", "p", firm), isWithoutOperation(firm)),
                     {days.from, days.to, fixedAssetColumn});
}

namespace {

struct Disposal {
    QString name;
    QDate day;
    bool isSale;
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
    for (const auto &[name, day, isSale, price] : rowsOf<QString, QDate, bool, Currency>(
             QString(R"(SELECT s."Skrot",o."Data",CASE WHEN o."Rodzaj"=7 THEN 1 ELSE 0 END,o."WartoscSprz"
                    FROM %1."OPERACST" AS o JOIN %1."ST" AS s ON s."@I"=o."@I_ST"
                    WHERE o."Rodzaj" IN (6,7,8) AND o."Data">=?1
                      AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d
                                     JOIN %1."KSIEGA" AS k ON k."@I"=d."@I_KSIEGI" OR k."Nr dowodu"=d."Nr dowodu"
                                     WHERE d."@I_ST"=o."@I_ST" AND d."Rodzaj"=1) ORDER BY o."Data",o."@I")")
                 .arg(firm),
             {from}))
        found.push_back({name, day, isSale, price});
    return found;
}

std::vector<AssetSale> salesWithoutAsset(const QString &firm, const DateSpan &days)
{
    std::vector<AssetSale> found;
    for (const auto &[number, day, net, gross] :
         rowsOf<QString, QDate, Currency, Currency>(QString(R"(SELECT k."Nr dowodu",k."Data wpisu",
                          (SELECT sum(p."Netto") FROM %1."KSIEGPOZ" AS p WHERE p."@IKsiega"=k."@I"),k."@PB"
                        FROM %1."KSIEGA" AS k
                        WHERE k."Data wpisu" BETWEEN ?1 AND ?2 AND k."SprzedazST"=1 AND coalesce(k."Zaliczka",0)=0
                          AND k."@PB">0 AND NOT EXISTS(SELECT 1 FROM %1."DOKST" AS d WHERE d."Rodzaj"=1
                                                       AND (d."@I_KSIEGI"=k."@I" OR d."Nr dowodu"=k."Nr dowodu"))
                        ORDER BY k."Data wpisu",k."@I")")
                                                        .arg(firm),
                                                    {days.from, days.to}))
        found.push_back({number, day, net, gross});
    return found;
}

/// Not every sale of an asset is marked as one.
bool isSoldForPrice(const QString &firm, const Disposal &disposal)
{
    constexpr int longest = 92; // days by which the invoice may come first
    return hasRows(QString(R"(%1."KSIEGPOZ" AS p JOIN %1."KSIEGA" AS k ON k."@I"=p."@IKsiega"
                              WHERE k."@PB">0 AND k."Data wpisu">=?1
                                AND (round(p."Netto"-?2,2)=0 OR round(p."Brutto"-?2,2)=0 OR round(k."@PB"-?2,2)=0))")
                       .arg(firm),
                   {disposal.day.addDays(-longest), QVariant::fromValue(disposal.price)});
}

} // namespace

/// Each disposal belongs to one sale: that of its price, else one of its month.
AssetSales unmatchedAssetSales(const QString &folder, const DateSpan &days)
{
    AssetSales found;
    if (!database().tableExists(folder, "DOKST"))
        return found;
    const QString firm = database().schema(folder);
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
    if (hasRows(QString(R"(%1."ST" AS s WHERE s."@I" NOT IN
                           (SELECT o."@I_ST" FROM %1."OPERACST" AS o WHERE o."Rodzaj" IN (6,7,8)))")
                    .arg(firm)))
        for (const AssetSale &sale : sales)
            found.stillListed << sale.number;
    for (const Disposal &one : disposals)
        if (one.isSale && one.price > 0 && one.day <= days.to && !isSoldForPrice(firm, one))
            found.notInvoiced << one.name + ' ' + formatAmount(one.price);
    return found;
}

namespace {

struct Rest {
    QString name;
    QDate day; ///< of the sale
    Currency amount; ///< that no write-off takes
    bool isBooked = false;
};

std::vector<Rest> restsOfSoldAssets(const QString &firm, QDate from)
{
    std::vector<Rest> rests;
    for (const auto &[name, day, rest] :
         rowsOf<QString, QDate, Currency>(QString(R"(SELECT s."Skrot",o."Data",coalesce(s."Wartosc zaktualizowana P",0)
                          -coalesce(s."Dotychczasowy odpis P",0)
                          -coalesce((SELECT sum(a."Plan P") FROM %1."AMORTST" AS a
                                     WHERE a."@I_ST"=s."@I" AND a."Amortyzacja P" IS NULL),0)
                        FROM %1."OPERACST" AS o JOIN %1."ST" AS s ON s."@I"=o."@I_ST"
                        WHERE o."Rodzaj"=7 AND o."Data">=?1 ORDER BY o."Data",o."@I")")
                                              .arg(firm),
                                          {from}))
        if (rest > 0)
            rests.push_back({name, day, rest});
    return rests;
}

struct OwnCost {
    QDate day;
    Currency left; ///< beside the rests that it has already
};

/// What users booked by internal documents of their own.
std::vector<OwnCost> ownCosts(const QString &firm, QDate from)
{
    std::vector<OwnCost> costs;
    for (const auto &[day, cost] : rowsOf<QDate, Currency>(
             QString(
                 R"(SELECT k."Data wpisu",p."Netto" FROM %1."KSIEGPOZ" AS p JOIN %1."KSIEGA" AS k ON k."@I"=p."@IKsiega"
                        WHERE k."Rodzaj"=?1 AND k."Data wpisu">=?2 AND p."Netto">0 AND p."Kolumna" IN %2
                          AND NOT EXISTS(SELECT 1 FROM %1."DOWWEW" AS d WHERE d."@I_KSIEGI"=k."@I" AND d."Rodzaj"<>0)
                        ORDER BY k."Data wpisu",p."@I")")
                 .arg(firm, (ledgerCostColumns | LedgerColumns{rentalCostsColumn}).sql()),
             {int(EntryKind::InternalDocument), from}))
        costs.push_back({day, cost});
    return costs;
}

} // namespace

/// One cost can be that of several assets, but none pays for two.
QStringList restsNotBooked(const QString &folder, const DateSpan &days)
{
    if (!database().tableExists(folder, "AMORTST") || !database().tableExists(folder, "DOWWEW"))
        return {};
    const QString firm = database().schema(folder);
    const QDate year(days.from.year(), 1, 1);
    std::vector<Rest> rests = restsOfSoldAssets(firm, year);
    std::vector<OwnCost> costs = rests.empty() ? std::vector<OwnCost>() : ownCosts(firm, year);
    for (const bool exactly : {true, false})
        for (Rest &rest : rests) {
            const auto own = std::ranges::find_if(costs, [&](const OwnCost &cost) {
                return cost.day >= StartOfMonthDate(rest.day)
                    && (exactly ? cost.left == rest.amount : cost.left >= rest.amount);
            });
            if (rest.isBooked || own == costs.end())
                continue;
            own->left -= rest.amount;
            rest.isBooked = true;
        }
    QStringList found;
    for (const Rest &rest : rests)
        if (!rest.isBooked && rest.day >= days.from && rest.day <= days.to)
            found << rest.name + ' ' + formatAmount(rest.amount);
    return found;
}

QStringList writeOffsTakenBack(const QString &folder, const DateSpan &days)
{
    if (!database().tableExists(folder, "AMORTST") || !database().tableExists(folder, "DOWWEW"))
        return {};
    constexpr int depreciation = 2; // "Rodzaj" of DOWWEW
    const QString firm = database().schema(folder);
    QStringList found;
    for (const auto &[number, cost, written, ofTaxes] :
         rowsOf<QString, Currency, Currency, Currency>(QString(R"(SELECT d."Nr dowodu",-d."Kwota",
                          (SELECT sum(a."Amortyzacja") FROM %1."AMORTST" AS a WHERE a."@I_NR_DOWODU"=d."@I"),
                          (SELECT sum(a."Amortyzacja P") FROM %1."AMORTST" AS a WHERE a."@I_NR_DOWODU"=d."@I")
                        FROM %1."DOWWEW" AS d WHERE d."Rodzaj"=?3 AND d."Data" BETWEEN ?1 AND ?2
                        ORDER BY d."Data",d."@I")")
                                                           .arg(firm),
                                                       {days.from, days.to, depreciation}))
        if (const Currency surplus = cost - std::max(written, ofTaxes); surplus > 0
            && !hasRows(QString(R"(%1."KSIEGPOZ" AS p WHERE p."Data wpisu" BETWEEN ?1 AND ?2
                                   AND round(p."Netto"+?3,2)=0 AND p."Kolumna" IN %2)")
                            .arg(firm, (ledgerCostColumns | LedgerColumns{rentalCostsColumn}).sql()),
                        {days.from, days.to, QVariant::fromValue(surplus)}))
            found << number + ": " + formatAmount(surplus);
    return found;
}

QStringList correctedWithoutAsking(const QString &folder)
{
    if (!database().tableExists(folder, "DOKST"))
        return {};
    return numbersOf(QString(R"(SELECT DISTINCT k."Nr dowodu" FROM %1."DOKST" AS d
                                JOIN %1."KSIEGA" AS k ON k."@I"=d."@I_KSIEGI" WHERE d."@Poprawiona"=1 ORDER BY 1)")
                         .arg(database().schema(folder)),
                     {});
}
