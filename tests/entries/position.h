#pragma once

#include "entries/positions.h"

/// A position of an entry in zł whose net amount was typed.
inline Position position(int column, Currency net, VatRate rate = VatRate::R23, Purpose purpose = Purpose::So)
{
    return changeAmount({.column = column, .rate = rate, .purpose = purpose}, Typed::Net, net, ExchangeRate{1});
}
