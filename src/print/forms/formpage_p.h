#pragma once

#include <QString>

// Where the columns of every form end, in percent of the width.
namespace formcolumns {
constexpr int margin = 3;
constexpr int rowNumber = 6;
constexpr int subNumber = 10;
constexpr int labels = 53;
constexpr int bases = 76;
} // namespace formcolumns

/// Heavy lines on these sides of a cell (LTRB).
QString frameStyle(const QString &sides);
