#include "tax/pit36l.h"

#include <algorithm>

Pit36lFigures pit36lFigures(const Pit36lYear &year)
{
    const auto excess = [](Currency a, Currency b) { return std::max(a - b, Currency()).rounded(); };
    const Currency flatTax = year.base.share(19, 100);
    Pit36lFigures f;
    f.taxableIncome = year.incomeLeft + year.additions;
    f.computedTax = year.simplifiedAdvances ? flatTax : year.tax + year.foreignTax;
    f.tax = year.simplifiedAdvances ? std::max(flatTax - year.foreignTax, Currency()) : year.tax;
    f.taxDue = (year.taxLeft + year.inventoryTax).rounded(year.year < 2005 ? 1 : 0);
    f.taxAboveAdvances = excess(f.taxDue, year.advancesDue);
    f.advancesAboveTax = excess(year.advancesDue, f.taxDue);
    f.advancesPaid = year.year < 2007 ? year.advancesPaid : year.advancesPaid.rounded(0);
    f.toPay = excess(f.taxDue, f.advancesPaid);
    f.overpaid = excess(f.advancesPaid, f.taxDue);
    return f;
}

std::optional<Currency> listedAdvance(int month, const Pit36lMonth &settled)
{
    const bool due = !settled.quarterly || month % 3 == 0;
    if (settled.simplified || (settled.advance.isZero() && !due))
        return std::nullopt;
    return settled.advance;
}
