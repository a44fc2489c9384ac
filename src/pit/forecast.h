#pragma once

#include "pit/sources.h"
#include "tax/pitforecast.h"

/// The simplified method: a fixed advance each month, reckoned from the income of an earlier year.
struct FixedAdvance {
    Currency amount; ///< a month
    bool linear = false; ///< cheaper at 19 % than by the scale
};
/// `base` is the year whose income counts. Throws when the owner didn't settle it, or nothing comes out.
FixedAdvance fixedAdvanceFor(int owner, int base, int year);

/// Writes it into the periods of the owner's income tax (`tblPitType`), where it holds from 1 January of the year on.
/// Throws when there are none, or later ones.
void checkTaxPeriods(int owner, int year);
void setFixedAdvance(int year, const FixedAdvance &advance);

/// The year that is forecast on a day: from June on the next one.
int forecastYear(QDate today);

/// What the forecast is reckoned from: `years` gets its scales, and the answer are the owners who settled one of its
/// two years, by name.
std::vector<OwnerIncome> incomeForForecast(ForecastYears &years, bool onlyHighlighted);
