#include "tax/pit28firms.h"

#include <algorithm>

static void add(ByRate &sum, const ByRate &amounts)
{
    std::ranges::transform(sum, amounts, sum.begin(), std::plus());
}

Pit28bFigures &Pit28bFigures::operator+=(const Pit28bFigures &other)
{
    revenue += other.revenue;
    ownRevenue += other.ownRevenue;
    for (const auto amounts : {&Pit28bFigures::recorded, &Pit28bFigures::article17, &Pit28bFigures::ownRecorded,
                               &Pit28bFigures::ownArticle17})
        add(this->*amounts, other.*amounts);
    return *this;
}

Pit28bFigures pit28bFigures(const Pit28Firm &partnership)
{
    Pit28bFigures f;
    if (partnership.periods.empty())
        return f;
    for (const Pit28Period &period : partnership.periods) {
        add(f.recorded, period.recorded);
        add(f.article17, period.article17);
        add(f.ownRecorded, period.ownRecorded);
        add(f.ownArticle17, period.ownArticle17);
    }
    f.revenue = sumOf(f.recorded) + sumOf(f.article17);
    f.ownRevenue = sumOf(f.ownRecorded) + sumOf(f.ownArticle17);

    const Currency last = partnership.periods.back().share, noticeable = Currency::fromRaw(10);
    const bool changed = std::ranges::any_of(
        partnership.periods, [&](const Pit28Period &period) { return (period.share - last).abs() > noticeable; });
    if (!changed)
        f.share = last.rounded().toString();
    else if (f.revenue.isZero() || f.ownRevenue.isZero())
        f.share = "0.00";
    else
        f.share = Currency(100).share(f.ownRevenue, f.revenue, 2).toString() + "0000";
    return f;
}
