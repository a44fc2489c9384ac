#pragma once

#include <ctime>

/// Seconds that the computer slept, for clocks that count them; journal_test.cpp has the clock.
inline time_t sleptSeconds = 0;
inline time_t fallsAsleepFor = 0; ///< after the next look at that clock
