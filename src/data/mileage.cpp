#include "data/mileage.h"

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
