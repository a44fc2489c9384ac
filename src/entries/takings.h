#pragma once

#include "entries/positions.h"
#include <array>

// Sales without invoices are typed in one sum. What part of it was sold at which VAT rate follows from the goods that
// were bought for them.

/// The rates among which takings are divided; for earlier sales `rateInForce` gives those of their day.
inline constexpr std::array takingsRates{VatRate::Zw, VatRate::R0, VatRate::R5, VatRate::R8, VatRate::R23};

/// An amount for each of these rates.
using ByRate = std::array<Currency, takingsRates.size()>;
Currency sumOf(const ByRate &amounts);

/// The takings in the proportion of what was bought. They stay whole: the largest part takes the grosze left over, of
/// equal ones that of the higher rate.
ByRate splitTakings(Currency takings, const ByRate &bought);

/// The gross amounts of goods bought for resale whose VAT is settled in these days; of one branch, 0 for all.
ByRate goodsBought(QDate from, QDate to, int branch);
