/*
 * Keeps a vehicle's yearly table of costs consistent, each month's cost being the step between two
 * sums since January.
 */
#include "vehicles/costs.h"

#include <algorithm>

void settleFrom(VehicleYear &year, int month)
{
    VehicleMonth before = month > 1 ? year[std::size_t(month - 2)] : VehicleMonth();
    for (auto next = year.begin() + (month - 1); next != year.end(); ++next) {
        next->invoicesSum = before.invoicesSum + next->invoices;
        next->tripsSum = before.tripsSum + next->trips;
        // With invoices of 100 in January and trips of 80, then 50, the sums cap at 80 and 100, so
        // February costs 20.
        next->costSum = std::min(next->invoicesSum, next->tripsSum);
        next->cost = next->costSum - before.costSum;
        before = *next;
    }
}

void changeCost(VehicleYear &year, int month, Currency cost)
{
    const auto changed = year.begin() + (month - 1);
    // The sum moves by the difference first, as that needs the old cost.
    changed->costSum += cost - changed->cost;
    changed->cost = cost;
    if (const auto next = changed + 1; next != year.end())
        next->cost = next->costSum - changed->costSum;
}

Currency tripValue(Currency kilometres, Currency rate)
{
    return kilometres.share(rate, 1, 2);
}

int kilometresBetween(double before, double after)
{
    return int(std::nearbyint(after - before));
}

bool contradictsReadings(double kilometres, double before, double after)
{
    return std::nearbyint(after) != std::nearbyint(before + kilometres);
}
