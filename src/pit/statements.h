#pragma once

#include "tax/declaration.h"
#include "tax/pitforecast.h"

// What the printouts of an owner's advances tell beside his rows.

/// Of one row of PIT5: PIT-5 or PIT-5L with its attachments, the statement of the tax due, and the comparison with
/// other ways to be taxed.
Declaration advanceDeclaration(const Row &pit5);

/// Of the forecast: `years` gets its scales, and the answer are the owners who settled one of its two years, by name.
std::vector<OwnerIncome> incomeForForecast(ForecastYears &years, bool onlyHighlighted);
