#pragma once

#include "engine/condition.h"
#include "print/printout.h"
#include "reports/definition.h"

/// The rows that a statement runs over.
struct StatementRows {
    Dataset &dataset; ///< all that it shows; it doesn't move
    Condition among = {}; ///< only those of a table that meet it: SQL over columns of the row
    std::function<bool()> wanted = {}; ///< the same where SQL can't say it, asked while the fields read a row
    QString description = {}; ///< which rows these are, printed above them
};

/// The statement as a printout; nothing when no row is left for it. Throws when it names a field that the user doesn't
/// have there, and `AbortError` when he breaks it off: sums of a part of the rows are never printed.
std::optional<Printout> printStatement(const StatementDefinition &statement, const StatementRows &rows);
