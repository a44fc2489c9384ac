#include "tax/pitb.h"

#include "base/formats.h"
#include "tax/attachments.h"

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

void addPitbBoxes(Row &boxes, PitbFirms businesses, PitbFirms partnerships)
{
    const auto add = [&boxes](const QString &prefix, const PitbFirm &firm, const PitbFigures &f) {
        const std::pair<const char *, QString> texts[] = {{"name", firm.name},   {"nip", firm.nip},
                                                          {"regon", firm.regon}, {"kind", firm.kind},
                                                          {"place", firm.place}, {"share", f.share}};
        const std::pair<const char *, Currency> amounts[] = {{"revenue", f.revenue},   {"costs", f.costs},
                                                             {"income", f.income},     {"ownRevenue", f.ownRevenue},
                                                             {"ownCosts", f.ownCosts}, {"ownIncome", f.ownIncome}};
        for (const auto &[box, text] : texts)
            boxes.set(prefix + box, text);
        for (const auto &[box, amount] : amounts)
            boxes.set(prefix + box, amount);
    };
    for (size_t i = 0; i < businesses.size(); ++i)
        add('b' + QString::number(i + 1), businesses[i], pitbBusiness(businesses[i]));
    for (size_t i = 0; i < partnerships.size(); ++i)
        add('c' + QString::number(i + 1), partnerships[i], pitbPartnership(partnerships[i]));
}

void addPitbTotals(Row &boxes, PitbFirms businesses, PitbFirms partnerships)
{
    Currency revenue, costs;
    const auto sum = [&](PitbFirms firms, PitbFigures (*figures)(const PitbFirm &)) {
        for (const PitbFirm &firm : firms) {
            const PitbFigures f = figures(firm);
            revenue = (revenue + f.ownRevenue).rounded();
            costs = (costs + f.ownCosts).rounded();
        }
    };
    sum(businesses, pitbBusiness);
    sum(partnerships, pitbPartnership);
    boxes.set("revenue", revenue);
    boxes.set("costs", costs);
    if (revenue != costs)
        boxes.set(revenue > costs ? "income" : "loss", (revenue - costs).abs());
}

int pitbAttachments(int businesses, int partnerships)
{
    return std::max(attachmentCount(businesses, 0, 2), attachmentCount(partnerships, 0, 3));
}
