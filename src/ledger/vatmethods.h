#pragma once

#include "core/detailrows.h"
#include "ledger/offers.h"
#include <functional>

/// How a firm settled its VAT before its present method, the oldest first. `column` reads its row: "MetodaKasowaPrzed"
/// held until the day of "MetodaKasowaOd", which its card shows, and "@MethodsBefore" tells what was before that.
std::vector<Books::MethodBefore> vatMethodsBefore(const std::function<QVariant(const char *column)> &column);
ColumnValues storedVatMethods(std::vector<Books::MethodBefore> before); ///< these three columns
