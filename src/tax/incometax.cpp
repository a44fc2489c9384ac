#include "tax/incometax.h"

#include "base/dates.h"

/// Takes what exceeds the threshold off the base and returns the tax on it. A scale with fewer rates leaves the last
/// threshold empty.
static Currency taxAbove(Currency threshold, Currency percent, Currency &base)
{
    if (threshold.isZero())
        return 0;
    const Currency over = positive(base - threshold);
    base -= over;
    return over.share(percent, 100);
}

Currency scaleTax(Currency base, const TaxScale &scale, RateLimit limit, bool allowance)
{
    Currency tax;
    if (limit == RateLimit::None)
        tax += taxAbove(scale.prog2, scale.procent3, base);
    if (limit != RateLimit::FirstRate)
        tax += taxAbove(scale.prog1, scale.procent2, base);
    tax += base.share(scale.procent1, 100);
    return allowance ? positive(tax - scale.Kwota_ulgi_roczna) : tax;
}

Currency LinearTax(Currency amount)
{
    return amount.share(19, 100);
}

RevenueAndCosts ownersIncome(std::span<const IncomeItem> items)
{
    RevenueAndCosts total;
    for (auto first = items.begin(); first != items.end();) {
        RevenueAndCosts group;
        auto item = first;
        for (; item != items.end() && item->firm == first->firm && item->share == first->share; ++item) {
            group.revenue += item->revenue;
            group.costs += item->costs;
        }
        total.revenue += group.revenue.share(first->share, 100, 2);
        total.costs += group.costs.share(first->share, 100, 2);
        first = item;
    }
    return total;
}

bool isTaxRowLocked(const TaxPeriod &period, bool closed, QDate today, int workingYear)
{
    if (closed || today.year() != workingYear || period.year != workingYear)
        return closed;
    const int lastMonth = period.quarterly ? QuarterLastMonth(today.month()) : today.month();
    return lastMonth < period.month + 1;
}
