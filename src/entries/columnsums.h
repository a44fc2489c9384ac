#pragma once

#include "base/currency.h"
#include <QDate>
#include <map>

/// The net amounts of a ledger's positions, by day and column; without those that have no column.
using DaySums = std::map<std::pair<QDate, int>, Currency>;

/// Those of a firm's year, kept until its books change.
const DaySums &daySumsOf(const QString &folder, int year);
