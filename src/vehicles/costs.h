#pragma once

#include "base/currency.h"
#include <array>

// What a vehicle costs the firm. Trips with a private one may be booked up to their value at the legal rates, and never
// more than its invoices came to; both since January.

/// A month of a vehicle. The sums beside its amounts are those since January.
struct VehicleMonth {
    Currency invoices, invoicesSum;
    Currency trips, tripsSum;
    Currency cost, costSum;

    bool operator==(const VehicleMonth &) const = default;
};
using VehicleYear = std::array<VehicleMonth, 12>;

/// After a change of invoices or trips in `month` (1 to 12): the sums and costs from there to December. The months
/// before keep theirs, also a cost that the user chose.
void settleFrom(VehicleYear &year, int month);

/// The user books another cost in `month`. The next month makes up for it; in December nothing does.
void changeCost(VehicleYear &year, int month, Currency cost);

Currency tripValue(Currency kilometres, Currency rate); ///< to the grosz
/// Between two readings of the odometer, in whole kilometres; a half goes to the even one.
int kilometresBetween(double before, double after);
/// Whether the readings tell another length than `kilometres`, in whole kilometres each.
bool contradictsReadings(double kilometres, double before, double after);
