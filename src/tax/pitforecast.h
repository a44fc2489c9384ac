#pragma once

#include "tax/incometax.h"

// What owners will pay next year by the scale and at 19 %, reckoned from what they earned.

/// The income of one owner. A loss is negative.
struct OwnerIncome {
    QString name;
    bool baseLinear = false, lastLinear = false; ///< taxed at 19 % in these years
    Currency base; ///< of the base year, whose income sets the simplified advances
    Currency last; ///< of the year before the forecast, up to its last settled month
    int months = 12; ///< so many of them
    Currency before, wholeBefore; ///< of the year before that: the same months, and all
    RateLimit limit = RateLimit::None;
    bool allowance = false; ///< "Kwota_wolna"
};

struct ForecastYears {
    int base = 0, forecast = 0;
    TaxScale baseScale, lastScale, forecastScale; ///< of their last days; `last` is the year before the forecast
    Currency growth; ///< expected change of income, in percent
    bool seasonal = false; ///< an unfinished year grows as the one before it did, else month by month
};

struct OwnerForecast {
    Currency baseTax;
    Currency last, lastTax; ///< of the whole year
    bool projected = false; ///< from fewer months
    bool lossInLast = false; ///< from which the seasonal way tells nothing
    Currency income, scaleTax, linearTax; ///< of the year forecast
    Currency scaleAdvances, linearAdvances; ///< simplified, of the whole year
};

OwnerForecast forecastOf(const OwnerIncome &owner, const ForecastYears &years);
