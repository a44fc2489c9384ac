/*
 * Converts with rates quoted for one unit or for 100, both ways, rounding to whole grosze; an
 * empty rate can't be divided by.
 */
#include "base/errors.h"
#include "base/exchange.h"
#include <gtest/gtest.h>

TEST(ExchangeRate, ConvertsBothWaysInTheUnitOfTheQuotation)
{
    const ExchangeRate euro{4.1234_zl};
    const ExchangeRate forint{1.395_zl, 100};
    EXPECT_EQ(euro.toPln(100_zl), 412.34_zl);
    EXPECT_EQ(euro.fromPln(412.34_zl), 100_zl);
    // 25000 / 100 × 1.395 = 348.75.
    EXPECT_EQ(forint.toPln(25000_zl), 348.75_zl);
    EXPECT_EQ(forint.fromPln(348.75_zl), 25000_zl);
    EXPECT_EQ((ExchangeRate{0.4999_zl}).toPln(0.01_zl), 0_zl) << "0.004999 is below half a grosz";
    EXPECT_THROW(ExchangeRate().fromPln(1_zl), Error);
}
