#pragma once

#include "reports/arrangement.h"
#include "reports/definition.h"

/// One place in the rows of a statement. Those of its columns come first.
struct StatementPlace {
    const Field *field; ///< null: the row number
    bool summed = false;
};

struct StatementPlaces {
    std::vector<StatementPlace> all;
    StatementPlan plan;

    size_t add(const StatementPlace &place);
};

StatementPlaces placesOf(const StatementDefinition &statement, const Dataset &rows);

/// In the row that the fields read. Numbers and dates go by their value, and all else by the text that the user sees.
StatementValue valueOf(const StatementPlace &place);
