#pragma once

#include "base/currency.h"
#include <QDate>
#include <QString>
#include <map>
#include <optional>
#include <vector>

/// The net amounts of a ledger's positions, by day and column; without those that have no column.
using DaySums = std::map<std::pair<QDate, int>, Currency>;

/// Those of a firm's year, kept until its books change.
const DaySums &daySumsOf(const QString &folder, int year);

enum class ColumnsBy { Contract, Event };

/// What positions of one contract or economic event add up to in one ledger column.
struct GroupedColumn {
    int group = 0; ///< "@I" of the contract or event; 0 without one
    std::optional<int> column;
    int entries = 0; ///< that have such a position
    Currency net;
};

/// Those of a firm's entries from one day to another, in any order.
std::vector<GroupedColumn> groupedColumns(const QString &folder, ColumnsBy by, QDate from, QDate to);
