/*
 * Divides takings among VAT rates in the proportion of the goods bought at each rate. goodsBought
 * adds up the gross purchases of a period per rate group, and splitTakings uses that result as
 * weights, so both arrays follow the order of takingsRates.
 */
#include "ledger/takings.h"

#include "core/opendatabase.h"
#include "engine/statement.h"
#include <algorithm>
#include <numeric>

Currency sumOf(const ByRate &amounts)
{
    return std::accumulate(amounts.begin(), amounts.end(), Currency());
}

ByRate splitTakings(Currency takings, const ByRate &bought)
{
    ByRate sold{};
    const Currency all = sumOf(bought);
    // Without purchases there is no proportion to go by, and the result stays zero even if there
    // were takings.
    if (all.isZero())
        return sold;
    std::ranges::transform(bought, sold.begin(), [&](Currency part) { return takings.share(part, all, 2); });
    std::size_t largest = 0;
    for (std::size_t i = 0; i < sold.size(); ++i)
        if (!bought[i].isZero() && (bought[largest].isZero() || sold[i].abs() >= sold[largest].abs()))
            largest = i;
    // The largest share takes the rounding difference, so the parts add up to the takings. For
    // 100.00 over three equal parts, 33.33 each leaves 0.01, and the last of them becomes 33.34.
    sold[largest] += takings - sumOf(sold);
    return sold;
}

ByRate goodsBought(QDate from, QDate to, int branch)
{
    // Of an entry's VAT rows, that part which its positions of the same kind show as goods.
    Statement rows(database(), R"(
        SELECT v."Vat%", v."Brutto", sum(CASE WHEN p."Kolumna" IN (9,15) THEN p."Netto" END), sum(p."Netto")
        FROM firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega"
        LEFT JOIN firm."KSIEGPOZ" p ON p."@IKsiega"=v."@IKsiega" AND p."Kolumna"<>18 AND p."Vat%"=v."Vat%"
             AND coalesce(p."Cel",0)=coalesce(v."Cel",0) AND coalesce(p."@IRejestr",0)=coalesce(v."@IRejestr",0)
             AND (k."Rodzaj"<>6 OR coalesce(p."UE",1)=coalesce(v."UE",1))
        WHERE v."Data Vat" BETWEEN ?1 AND ?2 AND v."Rodzaj"=0 AND k."Rodzaj" IN (5,6,7,8,14)
          AND (?3=0 OR v."@IRejestr"=?3)
        GROUP BY v."@I", v."Vat%", v."Brutto")");
    rows.bindAll({from, to, branch});
    ByRate bought{};
    while (rows.step()) {
        const VatRate rate = vatRateOf(int(rows.integer(0)));
        const auto group = std::ranges::find_if(
            takingsRates, [rate](const TakingsRate &group) { return group.since == rate || group.before == rate; });
        const auto amount = [&](int column) { return Currency::fromDouble(rows.value(column).toDouble()); };
        // The gross amount counts by the goods' part of the net: 123.00 with 60.00 of 100.00 gives
        // 73.80. Rows without matching positions have a zero net and are skipped.
        if (const Currency all = amount(3); group != takingsRates.end() && !all.isZero())
            bought[std::size_t(group - takingsRates.begin())] += amount(1).share(amount(2), all);
    }
    return bought;
}
