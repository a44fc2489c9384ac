#pragma once

#include "base/currency.h"
#include <compare>
#include <optional>
#include <vector>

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

/// "Saldo" of one report, and whose series it belongs to: 0, or the user where the desk has a series for each.
struct ReportBalance {
    int user = 0;
    Currency balance, inCurrency;
    int currency = 0;
};
struct ClosingBalance {
    Currency balance, inCurrency;
    bool operator==(const ClosingBalance &) const = default;
};
/// Closing balances of one desk or account, whose reports come in the order of their beginnings. Each user's series
/// goes on by itself; reports without a user hold what is in the desk together. What was left in another currency is
/// none to begin with.
std::vector<ClosingBalance> closingBalances(const std::vector<ReportBalance> &reports);
