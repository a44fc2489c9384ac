#pragma once

#include "engine/condition.h"
#include "engine/table.h"
#include "reports/places.h"

/// The rows of a statement in which rows become one, with their sums, so far as one reading of the table tells them:
/// some that are to become one may still stand apart. Nothing where only the fields of each row tell what it shows.
std::optional<std::vector<Table::AlikeRows>> mergedRows(const Dataset &rows, const StatementPlaces &places,
                                                        const Condition &among);
