#pragma once

#include "ledger/monthsums.h"
#include "ledger/registerrows.h"

const MonthSums &keptColumns(); ///< from which large books read `daySumsOf`
const MonthSums &keptRegisters(RegisterPart part); ///< and `registersOfYear`
