#pragma once

#include "data/codes.h"
#include <QDate>

// In 2011 the rates of 3, 7 and 22 % became 5, 8 and 23 %. Without a date the older ones hold.

/// The day on whose rates a document is reckoned.
inline QDate vatRateDay(EntryKind kind, QDate sold, QDate issued)
{
    return isSale(kind) ? sold : issued;
}

inline bool hasRatesOf2011(QDate day)
{
    return day >= QDate(2011, 1, 1);
}

/// The rate, or the one that takes its place on that day.
VatRate rateInForce(VatRate rate, QDate day);
/// Whether one is the other, or took its place.
inline bool isSameRate(VatRate one, VatRate other)
{
    return rateInForce(one, {}) == rateInForce(other, {});
}
/// Whether documents of that day can have it. Farmers keep 7 %, which nobody else has since.
bool isRateInForce(VatRate rate, QDate day);
VatRate taxiRate(QDate sold);
