#include "tax/pitforecast.h"

namespace {

Currency taxOn(Currency income, bool linear, const TaxScale &scale, const OwnerIncome &owner)
{
    if (income.sign() <= 0)
        return {};
    return linear ? LinearTax(income) : scaleTax(income, scale, owner.limit, owner.allowance);
}

} // namespace

OwnerForecast forecastOf(const OwnerIncome &owner, const ForecastYears &years)
{
    OwnerForecast f;
    f.last = owner.last;
    f.projected = owner.months < 12 && !owner.last.isZero();
    if (years.seasonal && owner.last.sign() < 0) {
        f.last = {};
        f.lossInLast = true;
    } else if (f.projected && owner.last.sign() > 0) {
        if (!years.seasonal)
            f.last = owner.last.share(12, owner.months);
        else if (owner.before.sign() > 0 && owner.wholeBefore.sign() > 0)
            f.last = owner.last.share(owner.wholeBefore, owner.before);
    }
    f.baseTax = taxOn(owner.base, owner.baseLinear, years.baseScale, owner);
    f.lastTax = taxOn(f.last, owner.lastLinear, years.lastScale, owner);
    f.income = f.last.share(100 + years.growth, 100);
    f.scaleTax = taxOn(f.income, false, years.forecastScale, owner);
    f.linearTax = taxOn(f.income, true, years.forecastScale, owner);
    f.scaleAdvances = taxOn(owner.base, false, years.forecastScale, owner);
    f.linearAdvances = taxOn(owner.base, true, years.forecastScale, owner);
    return f;
}
