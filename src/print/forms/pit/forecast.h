#pragma once

#include "print/printout.h"
#include "tax/pitforecast.h"

/// "Właściciele - prognoza PIT": a line for each owner, with the cheaper way to be taxed in bold. Answers the file's
/// name.
QString WriteOwnersPitForecastPage(Printout &printout, int document, const std::vector<OwnerIncome> &owners,
                                   const ForecastYears &years);
