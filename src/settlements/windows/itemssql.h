#pragma once

#include "base/choice.h"
#include "engine/query.h"

// What lists of payments ask the database for: SQL over a payment "A".

QString rangeCondition(int range); ///< see `ItemsWindow::Range`

/// So many that it takes longer to look up each one than to read those of all by several threads.
bool hasManyPayments(int contractor);

/// "StronaSalda" and "Saldo": what a row adds to the sums of a side. That is what is open, or paid where only paid ones
/// show. What was paid without a document is owed back, and so counts on the other side.
QString balanceSql(bool onlyPaid);

/// What each row is marked with. The database says it, so that lists can be searched and sorted by it, however long.
QString marksSql(const Choices &sides);

/// By the document numbers of so many rows: a few are compared sooner than all are read.
Query::Order orderByNumber(qint64 rows, bool alsoWithoutEntry, bool descending);
