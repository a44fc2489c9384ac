#pragma once

#include "base/clock.h"
#include "core/session.h"
#include <algorithm>

/// That has come: today, or the date of work where that is later.
inline QDate latestDay()
{
    return std::max(WorkingDate(), Clock::today());
}
