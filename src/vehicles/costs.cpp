#include "vehicles/costs.h"

#include <algorithm>
#include <cmath>

void settleFrom(VehicleYear &year, int month)
{
    VehicleMonth before = month > 1 ? year[std::size_t(month - 2)] : VehicleMonth();
    for (auto next = year.begin() + (month - 1); next != year.end(); ++next) {
        next->invoicesSum = before.invoicesSum + next->invoices;
        next->tripsSum = before.tripsSum + next->trips;
        next->costSum = std::min(next->invoicesSum, next->tripsSum);
        next->cost = next->costSum - before.costSum;
        before = *next;
    }
}

void changeCost(VehicleYear &year, int month, Currency cost)
{
    const auto changed = year.begin() + (month - 1);
    changed->costSum += cost - changed->cost;
    changed->cost = cost;
    if (const auto next = changed + 1; next != year.end())
        next->cost = next->costSum - changed->costSum;
}

// From 900 cm3 on, below, motorcycles, mopeds.
static constexpr int engineClasses = 4;

static int known(int engineClass)
{
    return engineClass > 0 && engineClass < engineClasses ? engineClass : 0;
}

const char *rateColumn(int engineClass)
{
    static const char *const columns[engineClasses]{"Stawka_pow900_km", "Stawka_do900_km", "Stawka_motocykl_km",
                                                    "Stawka_motorower_km"};
    return columns[known(engineClass)];
}

Currency legalRate(int engineClass, QDate day)
{
    static const struct {
        QDate since;
        int tenThousandths[engineClasses];
    } rates[]{{QDate(2023, 1, 17), {11500, 8900, 6900, 4200}},
              {QDate(2007, 11, 14), {8358, 5214, 2302, 1382}},
              {QDate(2004, 11, 18), {7846, 4894, 2161, 1297}}};
    for (const auto &[since, amounts] : rates)
        if (day >= since)
            return Currency::fromRaw(amounts[known(engineClass)]);
    return 0;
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
