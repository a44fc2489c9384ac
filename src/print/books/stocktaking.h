#pragma once

#include "base/currency.h"
#include <QDate>
#include <optional>
#include <vector>

/// A stocktaking of the ledger: what the goods were worth on a day.
struct Stocktaking {
    QDate date;
    Currency value;
};

/// A stretch of the year for which income is reckoned, with the stocktakings that belong to it.
struct StocktakingBlock {
    struct Value {
        QDate day; ///< as the summary names it
        Currency value;
        bool operator==(const Value &) const = default;
    };
    QDate from, to;
    std::optional<Value> opening, closing;
    bool total = false; ///< over the blocks before it

    bool operator==(const StocktakingBlock &) const = default;
};

/// The blocks of a period: from one stocktaking to the next, then all together. A block has both its stocktakings or
/// none, because only their difference is a cost. `taken` are those from the first of January on, by date.
std::vector<StocktakingBlock> stocktakingBlocks(const std::vector<Stocktaking> &taken, QDate periodBegin,
                                                QDate periodEnd);
