/*
 * Divides takings among VAT rates by what was bought for resale. `goodsBought` sums purchases by
 * rate and `splitTakings` applies their proportion. Both index arrays in the order of
 * `takingsRates`.
 */
#include "entries/takings.h"

#include "core/typedrows.h"
#include "data/vatrates.h"
#include "entries/goodsshares.h"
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
    // Without purchases, or when they cancel out, there is no proportion: all parts stay 0 and
    // don't add up to the takings.
    if (all.isZero())
        return sold;
    std::ranges::transform(bought, sold.begin(), [&](Currency part) { return takings.share(part, all, 2); });
    // Of 100.00 over three equal purchases each part gets 33.33, and the last takes the missing
    // 0.01, as `>=` prefers later indexes. A rate without purchases can't take it.
    std::size_t largest = 0;
    for (std::size_t i = 0; i < sold.size(); ++i)
        if (!bought[i].isZero() && (bought[largest].isZero() || sold[i].abs() >= sold[largest].abs()))
            largest = i;
    sold[largest] += takings - sumOf(sold);
    return sold;
}

ByRate goodsBought(QDate from, QDate to, int branch)
{
    const GoodsShares shares(from, to);
    ByRate bought{};
    for (const auto &[entry, code, purpose, ofBranch, eu, gross] : rowsOf<int, int, int, int, int, Currency>(
             R"(SELECT v."@IKsiega",v."Vat%",v."Cel",v."@IRejestr",)" + euGroupOf("v", "k")
                 + R"(,v."Brutto" FROM firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega"
                      WHERE v."Data Vat" BETWEEN ?1 AND ?2 AND v."Rodzaj"=0 AND (?3=0 OR v."@IRejestr"=?3)
                        AND k."Rodzaj" IN )"
                 + purchaseKinds.sql(),
             {from, to, branch})) {
        const auto net = shares.of({entry, code, purpose, ofBranch, eu});
        const Currency all = net.all - net.fixedAssets; // these have a VAT row of their own
        const auto rate =
            std::ranges::find_if(takingsRates, [&](VatRate rate) { return isSameRate(rate, vatRateOf(code)); });
        // Other rates are left out. With a gross of 123 and goods making 80 of 100 net, 98.40 is
        // added.
        if (rate != takingsRates.end() && !all.isZero())
            bought[std::size_t(rate - takingsRates.begin())] += gross.share(net.goods, all);
    }
    return bought;
}
