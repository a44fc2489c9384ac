// The rows of PIT-28.

#include "core/session.h"
#include "pit/taxyear.h"
#include <algorithm>
#include <set>

namespace {

constexpr const char *foreignColumns[]{"Przychody_zagr", "Ryczalt_zagr", "Podatek_zagr"};

std::array<std::optional<Currency> *, 3> foreignAmounts(Pit28Row &row)
{
    return {&row.foreign.Przychody_zagr, &row.foreign.Ryczalt_zagr, &row.foreign.Podatek_zagr};
}

Pit28Row pit28RowOf(const Row &stored)
{
    Pit28Row row{.period = taxPeriodOf(stored)};
    for (auto &[column, amount, keepsZero] : columnsOf(row))
        *amount = stored[column].asCurrency();
    for (std::size_t i = 0; i < std::size(foreignColumns); ++i)
        if (const RowValue value = stored[foreignColumns[i]]; !value.isNull())
            *foreignAmounts(row)[i] = value.asCurrency();
    return row;
}

ColumnValues valuesOf(Pit28Row &row)
{
    ColumnValues values{{"RyczaltMiesiecznie", row.RyczaltMiesiecznie},
                        {"UdzialMiesiecznie", row.UdzialMiesiecznie},
                        {"Il_pitO", row.Il_pitO ? QVariant(1) : QVariant()},
                        {"Il_pitD", row.Il_pitD ? QVariant(1) : QVariant()}};
    const auto add = [&](const QString &column, Currency amount, bool keepsZero) {
        values << std::pair{column, amount.isZero() && !keepsZero ? QVariant() : QVariant::fromValue(amount)};
    };
    for (const auto &[column, amount, keepsZero] : columnsOf(row))
        add(column, *amount, keepsZero);
    for (const auto &[column, amount] : sumColumnsOf(row))
        add(column, amount, false);
    for (std::size_t i = 0; i < std::size(foreignColumns); ++i)
        if (const auto amount = *foreignAmounts(row)[i])
            add(foreignColumns[i], *amount, true);
    return values;
}

/// What falls to the owner in a month, by rate. `first` is the place of the amounts among `itemColumns`.
ByRate ownersPart(const std::vector<TaxItem> &items, int month, std::initializer_list<Pit28Kind> kinds,
                  std::size_t first = 0)
{
    ByRate part{};
    for (const TaxItem &item : items)
        if (item.month == month && std::ranges::find(kinds, Pit28Kind(item.kind)) != kinds.end())
            for (std::size_t rate = 0; rate < part.size(); ++rate)
                part[rate] += item.owners[first + rate];
    return part;
}

ByRate sinceJanuary(const std::vector<TaxItem> &items, int month, Pit28Kind kind)
{
    ByRate sums{};
    for (std::size_t rate = 0; rate < sums.size(); ++rate)
        sums[rate] = ownersIncome(incomeUpTo(items, month, kind, rate)).revenue;
    return sums;
}

/// How many PIT-28/A and PIT-28/B the return needs: a page each for business and rental, one for two partnerships.
ColumnValues attachments(const std::vector<TaxItem> &items, int month)
{
    std::set<int> partnerships, own;
    for (const TaxItem &item : items)
        if (item.month <= month)
            item.kind == Partnership ? partnerships.insert(item.source) : own.insert(item.kind);
    return {{"Il_pit28A", int(own.size())}, {"Il_pit28B", int(partnerships.size() + 1) / 2}};
}

} // namespace

ColumnValues TaxYear::reckonPit28(const Row &typed) const
{
    const ColumnValues proposed = insuranceAndLosses(typed);
    Pit28Row row = pit28RowOf(withValues(typed, proposed));
    const int month = row.period.month;
    row.own = {.D = ownersPart(m_items, month, {OwnBusiness}),
               .S = ownersPart(m_items, month, {Partnership}),
               .N = ownersPart(m_items, month, {RentalRevenue}),
               .A = ownersPart(m_items, month, {OwnBusiness, Partnership, RentalRevenue}, 6)};

    std::vector<Pit28Row> earlier;
    for (const Row &stored : m_rows)
        if (stored["Miesiac"].asInteger() < month)
            earlier.push_back(pit28RowOf(stored));
    const LumpSumMode mode = modeAt(m_modes.lumpSum, row.period.date());
    const Pit28Owner owner{mode.taxByPeriod, mode.sharesByPeriod};
    row = CalculatePit28(row,
                         LoadPit28PriorSums(earlier, isTaxedByItself(row.period, owner),
                                            sinceJanuary(m_items, month, Partnership),
                                            sinceJanuary(m_items, month, RentalRevenue)),
                         owner);
    ColumnValues values = proposed + valuesOf(row) + attachments(m_items, month);
    if (!row.Il_pitD) // who attaches it, and to what
        for (const char *column : {"Zal_pitD", "Form_pitD", "Nazwisko_pitD"})
            values << std::pair{column, QVariant()};
    return values;
}
