#pragma once

#include "base/currency.h"
#include <QDate>

// What a kilometre with a private vehicle is worth to the firm, by engine classes: from 900 cm3 on, below, motorcycles,
// mopeds. Others count as the first.

inline constexpr int engineClasses = 4;

const char *rateColumn(int engineClass); ///< with that rate among the calculation parameters
/// The rate that the law sets, since 18 November 2004; 0 before.
Currency legalRate(int engineClass, QDate day);
