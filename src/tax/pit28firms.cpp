#include "tax/pit28firms.h"

#include <algorithm>

std::optional<Pit28Activity> GetDzialalnoscData(const Pit28Sources &sources, bool rental)
{
    if (rental)
        return sources.rental ? std::optional<Pit28Activity>({.kinds = "Najem"}) : std::nullopt;
    if (sources.businesses.empty())
        return std::nullopt;
    QStringList kinds;
    for (const Pit28Firm &business : sources.businesses)
        if (!business.kind.isEmpty())
            kinds << business.kind;
    const Pit28Firm &first = sources.businesses.front();
    return Pit28Activity{kinds.join(", "), first.regon, first.place};
}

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

/// The form multiplies the firm's revenue by the share: it gets as many decimals as that needs to give the owner's.
static QString shareThatGives(Currency own, Currency whole)
{
    constexpr int printed = 6;
    const double exact = 100 * own.toDouble() / whole.toDouble();
    for (int decimals = 2;; ++decimals) {
        const QString share = QString::number(exact, 'f', decimals);
        if (decimals == printed || Currency::fromDouble(whole.toDouble() * share.toDouble() / 100).rounded() == own)
            return share + QString(printed - decimals, u'0');
    }
}

Pit28bFigures GetPit28BData(const Pit28Firm &partnership)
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
        f.share = shareThatGives(f.ownRevenue, f.revenue);
    return f;
}

std::span<const Pit28Firm> pit28bFirms(std::span<const Pit28Firm> partnerships, int attachment)
{
    const size_t first = std::min(size_t(attachment - 1) * 2, partnerships.size());
    return partnerships.subspan(first, std::min<size_t>(2, partnerships.size() - first));
}

static void setAmounts(Row &boxes, const QString &family, const ByRate &amounts)
{
    for (std::size_t i = 0; i < amounts.size(); ++i)
        if (!amounts[i].isZero())
            boxes.set(family + QString::number(i + 1), amounts[i]);
}

static void setFirm(Row &boxes, const QString &prefix, const Pit28Firm &firm, const Pit28bFigures &f)
{
    for (const auto &[box, text] : {std::pair("name", firm.name),
                                    {"nip", firm.nip},
                                    {"regon", firm.regon},
                                    {"place", firm.place},
                                    {"kind", firm.kind},
                                    {"share", f.share}})
        boxes.set(prefix + box, text);
    int number = 0;
    for (const Pit28Partner &partner : firm.partners)
        for (const QString &name : {partner.surname, partner.firstName})
            boxes.set(prefix + "partner" + QString::number(++number), name);
    if (!firm.periods.empty()) {
        boxes.set(prefix + "revenue", f.revenue);
        boxes.set(prefix + "ownRevenue", f.ownRevenue);
    }
    setAmounts(boxes, prefix + "recorded", f.recorded);
    setAmounts(boxes, prefix + "article17_", f.article17);
    setAmounts(boxes, prefix + "ownRecorded", f.ownRecorded);
    setAmounts(boxes, prefix + "ownArticle17_", f.ownArticle17);
}

Row pit28bBoxes(std::span<const Pit28Firm> firms)
{
    Row boxes;
    Pit28bFigures all;
    for (const Pit28Firm &firm : firms) {
        const Pit28bFigures f = GetPit28BData(firm);
        setFirm(boxes, &firm == &firms.front() ? "a." : "b.", firm, f);
        all += f;
    }
    setAmounts(boxes, "ownRecorded", all.ownRecorded);
    setAmounts(boxes, "ownArticle17_", all.ownArticle17);
    return boxes;
}
