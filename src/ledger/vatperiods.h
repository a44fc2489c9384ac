#pragma once

#include "ledger/vatstatus.h"
#include <vector>

/// The periods of a firm's VAT status as they are stored, in the order of their start.
std::vector<VatPeriod> VatPeriodsOf(int firm);

VatPeriod VatStatusAt(QDate date); ///< of the current firm
