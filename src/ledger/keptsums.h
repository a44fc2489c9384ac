#pragma once

#include "ledger/columngroups.h"
#include "ledger/monthsums.h"
#include "ledger/registerrows.h"

const MonthSums &keptColumns(); ///< from which large books read `daySumsOf`
const MonthSums &keptRegisters(RegisterPart part); ///< and `registersOfYear`
const MonthSums &keptColumnsBy(ColumnsBy by); ///< and `groupedColumns`

/// The changes of positions and entries after which sums by the month of entry are others, when they are also by these
/// columns: `,"@IKontrakt"`.
std::vector<MonthSums::Change> positionChanges(const QString &ofPositions = {}, const QString &ofEntries = {});
