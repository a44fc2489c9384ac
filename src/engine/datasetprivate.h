#pragma once

#include "base/errors.h"
#include "engine/dataset.h"
#include <QHash>
#include <unordered_map>

/// Calculated and lookup fields of one row, computed when they are first read.
struct ComputedRow {
    std::vector<QVariant> values; ///< by field index
    std::vector<char> known;
    bool calculated = false; ///< `doCalcFields` ran
};

struct Dataset::Private {
    std::vector<DataSource *> sources;
    std::vector<Dataset *> details;
    QHash<QString, int> places; ///< of fields, by every spelling asked for so far

    // The row being typed.
    int typedRow = -1; ///< where it stands
    std::vector<QVariant> typed; ///< by field index
    std::vector<char> touched;
    Bookmark before; ///< the row that an insert left

    std::unordered_map<int, ComputedRow> computed; ///< by row; forgotten on every change
    ComputedRow *computing = nullptr; ///< the row whose `doCalcFields` runs
    bool changedWhileDisabled = false;
    bool finishing = false;

    void forgetComputed()
    {
        if (!computing)
            computed.clear();
    }
};
