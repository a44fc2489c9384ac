#include "cash/balances.h"
#include <gtest/gtest.h>

TEST(ClosingBalances, GoOnInEachSeries)
{
    const std::vector<ClosingBalance> closing = closingBalances(
        {{0, 100, 10}, {7, 5, 5}, {8, 1, 1}, {7, -2, -2}, {0, -30, -3}, {0, 8, 2, 2}, {7, 4, 1, 2}, {0, 1, 1}});
    EXPECT_EQ(closing,
              (std::vector<ClosingBalance>{{100, 10}, {5, 5}, {1, 1}, {3, 3}, {74, 11}, {8, 2}, {4, 1}, {75, 12}}))
        << "two are in another currency";
}
