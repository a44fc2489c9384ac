#include "pit/statements.h"

#include "base/dates.h"
#include "base/polish.h"
#include "core/detailrows.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "data/taxpayer.h"
#include "pit/taxyear.h"
#include <map>

/// His part of what a firm earned from January on, with his last share in it.
static PitbFirm firmOf(const IncomeSource &source, const std::vector<TaxItem> &items, int untilMonth, int kind)
{
    Currency revenue, costs, share;
    for (const TaxItem &item : items)
        if (item.source == source.id && item.kind == kind && item.month <= untilMonth) {
            revenue += item.owners[0];
            costs += item.owners[1];
            share = item.share;
        }
    const Row firm = StoredRows("FIRM", R"("@I"=?1)", {source.firm}).value(0);
    return {.name = firm["NazwaPelnaPIT"].asString(),
            .nip = firm["NIP"].asString(),
            .regon = firm["Regon"].asString(),
            .place = firm["MiejsceDzialalnosci"].asString(),
            .periods = {{revenue, costs, positive(revenue - costs), positive(costs - revenue), share}}};
}

static TaxDueYear taxDueOf(const Row &pit5, const TaxYear &year)
{
    const TaxPeriod period = taxPeriodOf(pit5);
    const Row owner = StoredRows("OWNERS", R"("@I"=?1)", {pit5["@IOwner"].asInteger()}).value(0);
    TaxDueYear due{.scaleTax =
                       scaleTax(pit5["P_podstawa"].asCurrency(), taxScaleAt(EndOfMonthDate(period.date())),
                                RateLimit(owner["Ograniczenie_podatku"].asInteger()), owner["Kwota_wolna"].asBoolean()),
                   .paysDecemberEarly = novemberPaidTwice()};
    for (const Row &row : year.rows())
        if (row["Miesiac"].asInteger() <= period.month)
            due.healthInsurance += row["L0_zdrowotne"].asCurrency();
    return due;
}

Declaration advanceDeclaration(const Row &pit5)
{
    const int owner = pit5["@IOwner"].asInteger(), month = pit5["Miesiac"].asInteger();
    const TaxYear year(owner, settlementOf(pit5), pit5["Rok"].asInteger());
    Declaration declaration{.row = pit5, .taxpayer = OwnerTaxpayer(owner)};
    declaration.form = pit5["@PIT5L"].asBoolean() ? "PIT-5L" : "PIT-5";
    declaration.taxDue = taxDueOf(pit5, year);
    for (const Row &row : year.rows())
        if (row["Miesiac"].asInteger() < month)
            declaration.rowBefore = row;
    for (const IncomeSource &source : year.sources())
        for (const auto &[kind, firms] :
             {std::pair{BusinessIncome, &declaration.businesses}, {RentalIncome, &declaration.rentals}})
            if (std::ranges::any_of(year.items(), [&](const TaxItem &item) {
                    return item.source == source.id && item.kind == kind && item.month <= month;
                }))
                firms->push_back(firmOf(source, year.items(), month, kind));
    return declaration;
}

// ---- The forecast

namespace {

/// What the closed rows say that an owner earned from January to a month, counted from 0; a loss is negative.
class SettledIncome {
public:
    SettledIncome(int firstYear, int lastYear)
    {
        for (const QVariantList &row : database().select(
                 R"(SELECT "@IOwner","Rok",coalesce("@PIT5L",0),"Miesiac",coalesce("R_dochod",0),coalesce("R_strata",0)
                    FROM bin."PIT5" WHERE "Closed"=1 AND "Rok" BETWEEN ?1 AND ?2)",
                 {firstYear, lastYear})) {
            const Currency income = Currency::fromDouble(row[4].toDouble());
            m_income[{row[0].toInt(), row[1].toInt(), row[2].toBool()}][row[3].toInt()] =
                income.isZero() ? -Currency::fromDouble(row[5].toDouble()) : income;
        }
    }
    /// By month; empty when nothing was settled that way.
    const std::map<int, Currency> &of(int owner, int year, bool linear) { return m_income[{owner, year, linear}]; }

private:
    std::map<std::tuple<int, int, bool>, std::map<int, Currency>> m_income;
};

Currency incomeAt(const std::map<int, Currency> &months, int month)
{
    const auto found = months.find(month);
    return found == months.end() ? Currency() : found->second;
}

} // namespace

std::vector<OwnerIncome> incomeForForecast(ForecastYears &years, bool onlyHighlighted)
{
    const int last = years.forecast - 1;
    const auto scaleOf = [](int year) { return taxScaleAt(QDate(year, 12, 31), true); };
    years.baseScale = scaleOf(years.base);
    years.lastScale = scaleOf(last);
    years.forecastScale = scaleOf(years.forecast);

    SettledIncome settled(std::min(years.base, last - 1), std::max(years.base, last));
    std::vector<OwnerIncome> owners;
    for (const Row &row : StoredRows("OWNERS", onlyHighlighted ? R"(("@P"&?1)<>0)" : "?1=?1", {CurrentUserBit()})) {
        const int owner = row["@I"].asInteger();
        const auto modes = TaxModesOf(owner).income;
        OwnerIncome income{.name = row["Nazwisko"].asString() + ' ' + row["Imię"].asString(),
                           .baseLinear = modeAt(modes, QDate(years.base, 12, 31)).linear,
                           .lastLinear = modeAt(modes, QDate(last, 12, 31)).linear,
                           .limit = RateLimit(row["Ograniczenie_podatku"].asInteger()),
                           .allowance = row["Kwota_wolna"].asBoolean()};
        const auto &base = settled.of(owner, years.base, income.baseLinear);
        const auto &months = settled.of(owner, last, income.lastLinear);
        if (!base.contains(11) && months.empty())
            continue;
        income.base = incomeAt(base, 11);
        // The last month with an income stands for the year.
        const auto latest =
            std::find_if(months.rbegin(), months.rend(), [](const auto &month) { return !month.second.isZero(); });
        if (latest != months.rend()) {
            const auto &before = settled.of(owner, last - 1, income.lastLinear);
            income.last = latest->second;
            income.months = latest->first + 1;
            income.before = incomeAt(before, latest->first);
            income.wholeBefore = incomeAt(before, 11);
        }
        owners.push_back(income);
    }
    std::ranges::sort(owners,
                      [](const OwnerIncome &a, const OwnerIncome &b) { return comparePolish(a.name, b.name) < 0; });
    return owners;
}
