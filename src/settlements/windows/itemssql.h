#pragma once

#include "base/choice.h"

// What lists of payments ask the database for: SQL over a payment "A".

QString rangeCondition(int range); ///< see `ItemsWindow::Range`

/// What a row adds to the sums of a side. That is what is open, or paid where only paid ones show. What was paid
/// without a document is owed back, and so counts on the other side.
struct BalanceSql {
    QString side, amount;
};
BalanceSql balanceSql(bool onlyPaid);

/// What each row is marked with. The database says it, so that lists can be searched and sorted by it, however long.
QString marksSql(const Choices &sides);
