#pragma once

#include <QDate>

enum class RowOperation { Delete = 0, Post = 1, Edit = 2, Paste = 3 };

/// Guards the closed period of the books: everything up to the general closing date, inclusive, and what has no date.
/// Throws when the row of that date lies in it; `soft` asks instead, and only "Tak" goes on.
void CheckClosedPeriod(RowOperation operation, bool soft, QDate date);
