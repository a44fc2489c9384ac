#pragma once

#include "core/session.h"
#include <algorithm>

inline constexpr int lastYear = 2021; ///< of the calculation parameters that the program brings

/// Makes a month of it the period of work, or the whole year (0).
inline void workIn(int month)
{
    const QDate first(lastYear, std::max(month, 1), 1);
    const QDate last = month == 0 ? QDate(lastYear, 12, 31) : first.addMonths(1).addDays(-1);
    session().setDates({.date = last,
                        .periodBegin = first,
                        .periodEnd = last,
                        .periodKind = month == 0 ? WholeYear : month,
                        .year = lastYear});
}
