#pragma once

#include <compare>
#include <optional>

// What a report tells of its items, and what is left at its end. Both are reckoned anew from what is stored, inside the
// transaction that changes an item or a report: so two computers can work at one report.

/// Reports whose balances follow each other.
struct ReportSeries {
    int desk;
    int account; ///< where there is no desk
    auto operator<=>(const ReportSeries &) const = default;
};

std::optional<ReportSeries> settleTurnover(int report); ///< of the report alone; nothing when it is gone
void settleReport(int report); ///< its turnovers, counts and numbers, then the balances of its desk
void settleBalances(int desk, int account); ///< `account` counts where there is no desk
