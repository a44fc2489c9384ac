#pragma once

#include "base/currency.h"
#include <variant>
#include <vector>

// The heart of a statement: rows in, its lines out, with groups, order and sums.

struct StatementValue {
    /// What orders and groups it. Empty values come first; texts go in Polish order, whatever their case. What is added
    /// up is an amount or empty.
    std::variant<std::monostate, double, Currency, QString> key;
    QString text; ///< as it is printed; "" for a sum
};
using StatementRow = std::vector<StatementValue>;

/// What is done with the rows. Values are named by their place in a row.
struct StatementPlan {
    struct Term {
        size_t place;
        bool descending = false;
        bool sum = true; ///< of a group: a line of sums ends it
    };
    std::vector<Term> groups; ///< the outermost first
    std::vector<Term> order; ///< inside the groups; rows that are equal in it stay as they came
    /// Rows of a group that agree in all of these become one, with their sums and the other values that they share.
    std::vector<size_t> merged;
    std::vector<size_t> summed; ///< none of them among `groups` and `merged`
    bool total = true;
};

struct StatementLine {
    enum Kind { Heading, Row, GroupSum, Total } kind = Row;
    size_t level = 0; ///< of the group, from 0
    StatementRow values; ///< of a heading or a sum: the first row's, with the sums in their places
    int count = 1; ///< rows behind it
    int number = 0; ///< of a row, from 1
};

/// Sums are exact. Some rows may have become one already.
std::vector<StatementLine> arrangeStatement(std::vector<StatementLine> rows, const StatementPlan &plan);
