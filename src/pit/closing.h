#pragma once

#include "pit/taxyear.h"

/// What the books of the owner's firms lack at the end of a period: revenue in nobody's tax, amounts that a command of
/// the program would still book, open advances, days that aren't closed. One text for each lack.
QStringList lacksOfBooks(const TaxYear &year, const TaxPeriod &period);

/// Tells them, and what was typed over the proposed amounts, for `goOnDespite`. A share without its income throws. Who
/// types documents of the period just now is asked about at once.
QStringList doubtsBeforeClosing(const TaxYear &year, TaxKind settlement, const Row &row);
