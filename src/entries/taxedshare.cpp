/*
 * Reckons which percentage of VAT on mixed purchases a firm may deduct, and keeps it in the firm's
 * VAT periods. `sumYearSales` adds up register rows by the table of rules, and `taxedShare` turns
 * the sums into a percentage. `chooseTaxedShare` weighs it against the stored and the previous
 * one. A share is written into a period that starts in the year of the sales, and
 * `periodOfShareFor` looks for it there when asked about the year after.
 */
#include "entries/taxedshare.h"

#include "base/errors.h"
#include <algorithm>

using Rule = RegisterRule<YearSales>;
using S = YearSales;
using enum VatRate;

// clang-format off
static constexpr Rule rules[]{
    {"SF", {Np},                            &S::taxed,     nullptr,       &RegisterRow::buyerIsTaxpayer},
    {"SF", {R0, R3, R5, R7, R22, R8, R23},  &S::taxed},
    {"DM", {R0},                            &S::taxed},
    {"E",  {R0, R22, R23},                  &S::taxed},
    {"U",  {Np, R0, R7, R22, R8, R23},      &S::taxed},

    {"SF", {R22, R23},                      &S::basicNet,  &S::basicVat},
    {"SF", {R7, R8},                        &S::middleNet, &S::middleVat},
    {"SF", {R3, R5, R4},                    &S::lowNet,    &S::lowVat},
    {"SF", {Np},                            &S::zeroNet,   nullptr,       &RegisterRow::buyerIsTaxpayer},
    {"SF", {R0},                            &S::zeroNet},
    {"SF", {Zw},                            &S::exempt},
    {"M",  {R0},                            &S::zeroNet},
    {"DE", {R0},                            &S::exportNet},
    {"E",  {R22, R23},                      &S::basicNet},
    {"U",  {Np, R0},                        &S::exportNet},
    {"U",  {Zw, R3, R5, R7, R22, R6, R4, R8, R23}, &S::basicNet},
};
// clang-format on

YearSales sumYearSales(std::span<const RegisterRow> rows)
{
    YearSales sales;
    for (const RegisterRow &row : rows) {
        if (row.fixedAssetSale)
            continue;
        // The rules don't exclude each other: a sale at R23 under "SF" counts both in `taxed` and
        // in `basicNet`.
        for (const Rule &rule : rules)
            rule.apply(row, sales);
        if (isPurchase(row.entry) && row.purpose == Purpose::Sm) {
            sales.mixedNet += row.net;
            sales.mixedVat += row.vat;
        }
    }
    return sales;
}

Currency taxedShare(const YearSales &sales, int year)
{
    const Currency all = sales.taxed + sales.exempt;
    // Also keeps the division below from a divisor of 0.
    if (sales.taxed <= 0 || all <= 0)
        return 0;
    // Rounds up from two decimals: 45.01 becomes 46, 45.00 stays 45. Negative exempt sales could
    // lead beyond 100: 100 taxed and -10 exempt give 112, hence the limit.
    const Currency percent = std::min((Currency(100).share(sales.taxed, all, 2) + 0.99_zl).truncated(), Currency(100));
    // `percent` is already whole here, so 98.01 % counts as 99 and passes, while 1.01 % has become
    // 2 and isn't lowered to 0.
    if (percent > 98 && (year < 2011 || sales.mixedVat < 50000))
        return 100;
    return percent < 2 ? 0 : percent;
}

ShareChoice chooseTaxedShare(std::optional<Currency> computed, std::optional<Currency> stored,
                             std::optional<Currency> previous)
{
    using enum ShareChoice::Say;
    if (stored)
        return computed && *computed != *stored ? ShareChoice{*stored, AskComputed, *computed} : ShareChoice{*stored};
    // A computed share of 0 is treated like none. With 80 computed and 75 from before, 75 is kept
    // and 80 reported.
    if (computed.value_or(0) > 0)
        return previous && *previous != *computed ? ShareChoice{*previous, KeptPrevious, *computed}
                                                  : ShareChoice{*computed};
    return previous ? ShareChoice{*previous, AskSavePrevious} : ShareChoice{0, NoneForYear};
}

VatPeriod periodOfShareFor(std::span<const VatPeriod> periods, int year)
{
    for (const VatPeriod &period : periods) // one that begins within the year before has its share by itself
        if (period.from.year() == year - 1 && period.taxedShare)
            return period;
    return vatStatusAt(periods, QDate(year - 1, 1, 1));
}

QString percent(Currency share)
{
    return share.toString(0).replace('.', ',') + '%';
}

std::vector<VatPeriod> withTaxedShare(std::vector<VatPeriod> periods, int year, Currency share, bool isFirstYear)
{
    // With a first period from 1 May 2023 at 90 and a new share of 80 for 2023, the 90 moves to a
    // period from 1 January 2022 to 30 April 2023, without VAT. The first period then takes the 80
    // below.
    if (isFirstYear && !periods.empty() && periods.front().from.year() == year
        && periods.front().taxedShare.value_or(share) != share) {
        // The insertion invalidates this reference, so it must not be used afterwards.
        const VatPeriod &first = periods.front(); // what stands there was agreed for this year: none is before
        periods.insert(periods.begin(),
                       {QDate(year - 1, 1, 1), first.from.addDays(-1), false, first.declaration, first.taxedShare});
    }
    bool stored = false;
    for (VatPeriod &period : periods) {
        if (period.from.year() == year) {
            period.taxedShare = share;
            stored = true;
        }
    }
    if (stored)
        return periods;

    VatPeriod added{QDate(year, 1, 1), {}, true, VatDeclaration::Monthly, share};
    if (!periods.empty()) {
        VatPeriod &last = periods.back();
        if (year < last.from.year() || (last.to.isValid() && year < last.to.year()))
            throw Error(ErrorKind::InvalidValue, "Na zakładce Ustawienia-VAT są już wpisy z lat następnych!");
        // Reached when the last period ends within the year itself. An open end is an invalid
        // date, which compares as earlier than any valid one and passes.
        if (last.to >= added.from)
            throw Error(ErrorKind::InvalidValue,
                        "Na zakładce Ustawienia-VAT znajdują się wpisy, które uniemożliwiają automatyczne dopisanie "
                        "nowej pozycji.");
        // An open period is closed on 31 December of the year before, so that the two don't
        // overlap.
        if (!last.to.isValid())
            last.to = added.from.addDays(-1);
        added.vatPayer = last.vatPayer;
        added.declaration = last.declaration;
    }
    periods.push_back(added);
    return periods;
}
