#pragma once

#include "engine/condition.h"
#include "reports/places.h"

/// The places, from 0 and in order, of rows among which are the first `count` ones of a statement of the rows `among`:
/// found without reading all rows, and many times more than `count` at most. Nothing where only all rows tell: when
/// rows become one, and when rules reckon what they are ordered by.
std::optional<std::vector<int>> firstRows(const Dataset &rows, const StatementPlaces &places, int count,
                                          const Condition &among);
