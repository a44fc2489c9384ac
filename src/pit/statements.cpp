#include "pit/statements.h"

#include "base/dates.h"
#include "core/detailrows.h"
#include "data/taxpayer.h"
#include "pit/taxyear.h"

static PitbFirm namedFirm(int id, const PitbPeriod &period)
{
    const Row firm = storedRows("FIRM", R"("@I"=?1)", {id}).value(0);
    return {.name = firm["NazwaPelnaPIT"].asString(),
            .nip = firm["NIP"].asString(),
            .regon = firm["Regon"].asString(),
            .place = firm["MiejsceDzialalnosci"].asString(),
            .periods = {period}};
}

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
    return namedFirm(source.firm, {revenue, costs, positive(revenue - costs), positive(costs - revenue), share});
}

/// The firms of a kind that were typed for this row, or came with it from an earlier program. They hold as they stand.
static std::vector<PitbFirm> listedFirms(const Row &pit5, int kind)
{
    std::vector<PitbFirm> firms;
    for (const Row &item : storedRows("POZPIT5A", R"("@IPit5"=?1 AND coalesce("Rodzaj",0)=?2 ORDER BY "@I")",
                                      {pit5["@I"].value(), kind})) {
        int firm = item["@IFirma"].asInteger();
        if (firm == 0) // of a rental, earlier programs named the source
            firm = storedRows("PRZYCH", R"("@I"=?1)", {item["@IPrzychod"].value()}).value(0)["@IFirma"].asInteger();
        firms.push_back(
            namedFirm(firm,
                      {item["Przychod"].asCurrency(), item["Koszty"].asCurrency(), item["Dochod"].asCurrency(),
                       item["Strata"].asCurrency(), item["Udzial"].asCurrency()}));
    }
    return firms;
}

static TaxDueYear taxDueOf(const Row &pit5, const TaxYear &year)
{
    const TaxPeriod period = taxPeriodOf(pit5);
    const Row card = cardAt(storedRows("OWNERS", R"("@I"=?1)", {pit5["@IOwner"].asInteger()}).value(0), period.date());
    TaxDueYear due{.scaleTax =
                       scaleTax(pit5["P_podstawa"].asCurrency(), taxScaleAt(EndOfMonthDate(period.date())),
                                RateLimit(card["Ograniczenie_podatku"].asInteger()), card["Kwota_wolna"].asBoolean()),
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
    Declaration declaration{.row = pit5, .taxpayer = ownerTaxpayer(owner)};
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
    if (!isPit5Filed(declaration.year()))
        return declaration;
    const auto businesses = listedFirms(pit5, BusinessIncome), rentals = listedFirms(pit5, RentalIncome);
    if (!businesses.empty() || !rentals.empty())
        std::tie(declaration.businesses, declaration.rentals) = std::tie(businesses, rentals);
    return declaration;
}

bool listsWhatItDeclares(const Declaration &pit5)
{
    Currency revenue, costs;
    for (const auto *firms : {&pit5.businesses, &pit5.rentals})
        for (const PitbFirm &firm : *firms)
            for (const PitbPeriod &period : firm.periods) {
                revenue += period.revenue;
                costs += period.costs;
            }
    return revenue == pit5.row["R_przychod"].asCurrency() && costs == pit5.row["R_koszty"].asCurrency();
}
