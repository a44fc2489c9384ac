#pragma once

#include "core/session.h"
#include <algorithm>

inline constexpr int lastYear = 2021; ///< of the calculation parameters that the program brings

inline constexpr int everything = -1;

/// Makes a month of it the period of work, the whole year (0), or all years.
inline void workIn(int month)
{
    const QDate first(month == everything ? lastYear - 20 : lastYear, std::max(month, 1), 1);
    const QDate last = month <= 0 ? QDate(lastYear, 12, 31) : first.addMonths(1).addDays(-1);
    session().setDates({.date = last,
                        .periodBegin = first,
                        .periodEnd = last,
                        .periodKind = month == everything ? FromTo
                            : month == 0                  ? WholeYear
                                                          : month,
                        .year = lastYear});
}
