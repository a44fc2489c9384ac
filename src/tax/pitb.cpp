#include "tax/pitb.h"

#include "base/formats.h"

PitbFigures pitbBusiness(const PitbFirm &firm)
{
    PitbFigures f;
    for (const PitbPeriod &period : firm.periods) {
        f.revenue += period.revenue;
        f.costs += period.costs;
        f.income += period.income - period.loss;
    }
    f.income = f.income.rounded();
    f.ownRevenue = f.revenue;
    f.ownCosts = f.costs;
    f.ownIncome = f.income;
    return f;
}

PitbFigures pitbPartnership(const PitbFirm &firm)
{
    PitbFigures f;
    if (firm.periods.empty())
        return f;
    Currency share = firm.periods.front().share, revenue, costs;
    bool changed = false;
    const auto close = [&] {
        f.ownRevenue += revenue.share(share, 100).rounded();
        f.ownCosts += costs.share(share, 100).rounded();
        f.revenue += revenue;
        f.costs += costs;
        revenue = costs = {};
    };
    for (const PitbPeriod &period : firm.periods) {
        if (period.share != share) {
            close();
            share = period.share;
            changed = true;
        }
        revenue = (revenue + period.revenue).rounded();
        costs = (costs + period.costs).rounded();
    }
    close();
    f.income = f.revenue - f.costs;
    f.ownIncome = f.ownRevenue - f.ownCosts;

    f.share = formatAmount(share);
    if (changed && f.income.isZero())
        f.share = formatAmount(0);
    else if (changed)
        f.share = QString::number(f.ownIncome.toDouble() * 100 / f.income.toDouble(), 'f', 6)
                      .replace(u'.', formats().decimalPoint);
    return f;
}

int pitbAttachments(int businesses, int partnerships)
{
    return std::max((businesses + 1) / 2, (partnerships + 2) / 3);
}
