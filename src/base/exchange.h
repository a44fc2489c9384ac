#pragma once

#include "base/currency.h"

/// What a foreign currency costs: `rate` zł for `unit` of it, 4.1234 for 1 EUR or 1.3950 for 100 HUF. Both conversions
/// round once, to the grosz.
struct ExchangeRate {
    Currency rate;
    int unit = 1;

    bool isKnown() const { return rate > 0; }
    Currency toPln(Currency foreign) const { return foreign.share(rate.raw(), Currency::scale * unit, 2); }
    Currency fromPln(Currency pln) const { return pln.share(Currency::scale * unit, rate.raw(), 2); }

    bool operator==(const ExchangeRate &) const = default;
};

/// One amount in zł and in the currency of its document; both are the same for a document in zł.
struct DualAmount {
    Currency pln, foreign;

    DualAmount &operator+=(const DualAmount &other)
    {
        pln += other.pln;
        foreign += other.foreign;
        return *this;
    }
    DualAmount operator-() const { return {-pln, -foreign}; }
    friend DualAmount operator+(DualAmount a, const DualAmount &b) { return a += b; }
    friend DualAmount operator-(DualAmount a, const DualAmount &b) { return a += -b; }
    bool operator==(const DualAmount &) const = default;
    bool isZero() const { return pln.isZero() && foreign.isZero(); }
};
