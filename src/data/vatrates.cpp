#include "data/vatrates.h"

using enum VatRate;

VatRate rateInForce(VatRate rate, QDate day)
{
    struct Successor {
        VatRate before, since;
    };
    for (const auto [before, since] : {Successor{R3, R5}, {R7, R8}, {R22, R23}})
        if (rate == before || rate == since)
            return hasRatesOf2011(day) ? since : before;
    return rate;
}

bool isRateInForce(VatRate rate, QDate day)
{
    return rate == R4 ? hasRatesOf2011(day) : rate == rateInForce(rate, day);
}

VatRate taxiRate(QDate sold)
{
    return hasRatesOf2011(sold) ? R4 : R3;
}
