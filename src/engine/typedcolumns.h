#pragma once

#include "base/currency.h"
#include "engine/statement.h"
#include <QDate>

// Columns of the row on which a statement stands, in their types and without a QVariant: for SELECTs with a hundred
// thousand rows. Null is "", a null date and 0.

bool isNullAt(const Statement &row, int column);
QString textAt(const Statement &row, int column);
QDate dateAt(const Statement &row, int column);
Currency amountAt(const Statement &row, int column);
