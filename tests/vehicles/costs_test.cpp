#include "data/mileage.h"
#include "support/day.h"
#include "vehicles/costs.h"
#include <gtest/gtest.h>

static QString costs(const VehicleYear &year, int months)
{
    QStringList texts;
    for (int month = 0; month < months; ++month)
        texts << year[std::size_t(month)].cost.toString() + " (" + year[std::size_t(month)].costSum.toString() + ')';
    return texts.join(' ');
}

TEST(VehicleCosts, AreInvoicesUpToTheValueOfTheTripsSinceJanuary)
{
    VehicleYear year;
    year[0].invoices = 500;
    year[0].trips = 300;
    year[1].trips = 400;
    settleFrom(year, 1);
    EXPECT_EQ(costs(year, 3), "300.00 (300.00) 200.00 (500.00) 0.00 (500.00)");

    year[1].invoices = -150; // a correcting invoice takes back what was booked
    settleFrom(year, 2);
    EXPECT_EQ(costs(year, 3), "300.00 (300.00) 50.00 (350.00) 0.00 (350.00)");
    year[1].trips = -100;
    settleFrom(year, 2);
    EXPECT_EQ(costs(year, 3), "300.00 (300.00) -100.00 (200.00) 0.00 (200.00)");
}

TEST(VehicleCosts, ThatTheUserChoosesAreMadeUpForInTheNextMonth)
{
    VehicleYear year;
    year[0].invoices = year[0].trips = 100;
    year[2].invoices = year[2].trips = 50;
    settleFrom(year, 1);
    changeCost(year, 1, 70);
    EXPECT_EQ(costs(year, 3), "70.00 (70.00) 30.00 (100.00) 50.00 (150.00)");
    year[1].invoices = year[1].trips = 5; // the choice stays when a later month changes
    settleFrom(year, 2);
    EXPECT_EQ(costs(year, 3), "70.00 (70.00) 35.00 (105.00) 50.00 (155.00)");
    changeCost(year, 12, 10);
    EXPECT_EQ(year[11].costSum, 165);
}

TEST(VehicleCosts, OfATripFollowTheRateOfItsDay)
{
    for (const auto &[engine, date, rate] : {std::tuple{0, "17.11.2004", 0_zl},
                                             {0, "18.11.2004", 0.7846_zl},
                                             {1, "16.1.2023", 0.5214_zl},
                                             {1, "17.1.2023", 0.89_zl},
                                             {2, "17.1.2023", 0.69_zl},
                                             {3, "1.1.2010", 0.1382_zl}})
        EXPECT_EQ(legalRate(engine, day(date)), rate) << date;
    EXPECT_EQ(tripValue(125, 0.3333_zl), 41.66_zl);
    EXPECT_EQ(tripValue(10, 0.8358_zl), 8.36_zl);
}
