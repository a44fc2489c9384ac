// The rows of PIT-5 and PIT-5L.

#include "base/dates.h"
#include "core/sharedfiles.h"
#include "data/parameters.h"
#include "pit/annual.h"
#include "pit/taxyear.h"
#include <set>

namespace {

std::optional<Currency> amountOrNothing(const RowValue &value)
{
    return value.isNull() ? std::nullopt : std::optional(value.asCurrency());
}

QVariant valueOf(std::optional<Currency> amount)
{
    return amount ? QVariant::fromValue(*amount) : QVariant();
}

Pit5Row pit5RowOf(const Row &stored)
{
    Pit5Row row{.period = taxPeriodOf(stored), .linear = stored["@PIT5L"].asBoolean()};
    for (auto &[column, amount, keepsZero] : columnsOf(row))
        *amount = stored[column].asCurrency();
    row.Podatek_zagr = amountOrNothing(stored["Podatek_zagr"]);
    row.T0_Rpodatek = amountOrNothing(stored["T0_Rpodatek"]);
    return row;
}

ColumnValues valuesOf(Pit5Row &row)
{
    ColumnValues values{{"Podatek_zagr", valueOf(row.Podatek_zagr)},
                        {"T0_Rpodatek", valueOf(row.T0_Rpodatek)},
                        {"T_remanent", valueOf(row.T_remanent)}};
    for (const auto &[column, amount, keepsZero] : columnsOf(row))
        values << std::pair{column, amount->isZero() && !keepsZero ? QVariant() : QVariant::fromValue(*amount)};
    return values;
}

Pit5Result ownersPart(const std::vector<TaxItem> &items, int month, int kind)
{
    Pit5Result part;
    for (const TaxItem &item : items)
        if (item.month == month && item.kind == kind) {
            part.przychod += item.owners[0];
            part.koszty += item.owners[1];
        }
    return part;
}

/// What goes with the declaration of a month, as long as there was one.
ColumnValues attachments(const Pit5Row &row, const std::vector<TaxItem> &items)
{
    if (!isPit5Filed(row.period.year))
        return {};
    std::set<int> sources[2]; // by kind
    for (const TaxItem &item : items)
        if (item.month <= row.period.month)
            sources[item.kind].insert(item.source);
    const QVariant ofInventory = row.T0_Rpodatek ? QVariant(1) : QVariant();
    return {{"Il_p5a",
             pit5aAttachments(pit5Room(row.period.year, row.linear), sources[BusinessIncome].size(),
                              sources[RentalIncome].size())},
            {"Il_p5x", ofInventory},
            {"Il_rem", ofInventory}};
}

} // namespace

bool novemberPaidTwice()
{
    return hasSharedFile("pit5NewListopad.txt");
}

TaxScale taxScaleAt(QDate day, bool quiet)
{
    const auto parameter = [&](const char *name) { return dataModule<TdtmParam>().ParamAtDate(name, day, quiet); };
    return {.prog1 = parameter("prog1"),
            .prog2 = parameter("prog2"),
            .procent1 = parameter("procent1"),
            .procent2 = parameter("procent2"),
            .procent3 = parameter("procent3"),
            .Kwota_ulgi_roczna = parameter("Kwota_ulgi_roczna")};
}

ColumnValues TaxYear::reckonPit5(const Row &typed) const
{
    const ColumnValues proposed = insuranceAndLosses(typed);
    Pit5Row row = pit5RowOf(withValues(typed, proposed));
    const int month = row.period.month;
    row.D0 = ownersPart(m_items, month, BusinessIncome);
    row.N0 = ownersPart(m_items, month, RentalIncome);

    std::vector<Pit5Row> earlier;
    for (const Row &stored : m_rows)
        if (stored["Miesiac"].asInteger() < month)
            earlier.push_back(pit5RowOf(stored));
    Pit5PriorSums prior = LoadPit5PriorSums(earlier, ownersIncome(incomeUpTo(m_items, month, BusinessIncome)),
                                            ownersIncome(incomeUpTo(m_items, month, RentalIncome)));
    if (month == 11 && m_year < 2012 && !earlier.empty() && novemberPaidTwice())
        prior.Z_suma += earlier.back().Z_miesiac;
    const Row card = cardAt(m_ownerRow, row.period.date());
    const Pit5Owner owner{.limit = RateLimit(card["Ograniczenie_podatku"].asInteger()),
                          .allowance = card["Kwota_wolna"].asBoolean(),
                          .fixedAdvance = modeAt(m_modes.income, row.period.date()).fixedAdvance};
    row = CalculatePit5(row, prior, owner, row.linear ? TaxScale() : scaleOf(row.period));

    return proposed + valuesOf(row) + attachments(row, m_items) + ColumnValues{{"Il_pb", pitbCount(m_sources, m_year)}};
}
