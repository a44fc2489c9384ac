#include "base/currency.h"
#include "base/errors.h"
#include <gtest/gtest.h>

TEST(Currency, ReadsAndWritesExactly)
{
    struct Case {
        const char *text;
        const char *back;
    };
    for (auto [text, back] : {Case{"1234.5", "1234.50"},
                              {"-0,05", "-0.05"},
                              {"1 000 000", "1000000.00"},
                              {"0.00005", "0.0001"},
                              {"2.675", "2.675"},
                              {"1\u202f234,56 zł", "1234.56"},
                              {"\u22125 PLN", "-5.00"},
                              {"+7", "7.00"}})
        EXPECT_EQ(Currency::fromText(QString::fromUtf8(text)).value().toString(), back) << text;
    for (const char *bad :
         {"", "-", "1.2.3", "12a", "1. 5", "615 50", "1 2345,00", "1234 567", "1 23,45", "99999999999999999999"})
        EXPECT_FALSE(Currency::fromText(QString::fromUtf8(bad))) << bad;
}

TEST(Currency, RoundsHalvesAwayFromZero)
{
    EXPECT_EQ((2.675_zl).rounded(), 2.68_zl);
    EXPECT_EQ((-2.675_zl).rounded(), -2.68_zl);
    EXPECT_EQ((2.6749_zl).rounded(), 2.67_zl);
    EXPECT_EQ((0.5_zl).rounded(0), 1_zl);
    EXPECT_EQ((1250_zl).rounded(-2), 1300_zl);
    EXPECT_EQ((-1.99_zl).truncated(), -1_zl);
    EXPECT_EQ((100_zl).share(23, 123).rounded(), 18.70_zl);
    EXPECT_EQ(100_zl / 3, 33.3333_zl);
    EXPECT_EQ((1.15_zl).share(100, 123, 2), 0.93_zl) << "0.93496: rounding it twice gives 0.94";
    EXPECT_EQ((1.15_zl).share(100, 123).rounded(), 0.94_zl);
}

TEST(Currency, RefusesWhatItCannotHold)
{
    const auto most = Currency::fromRaw(std::numeric_limits<qint64>::max());
    EXPECT_THROW(most + 1, Error);
    EXPECT_THROW(most * 2, Error);
    EXPECT_THROW(1_zl / 0, Error);
    EXPECT_THROW(Currency::fromDouble(1e300), Error);
}

TEST(RoundDecimal, AbsorbsTheErrorOfBinaryFractions)
{
    struct Case {
        int exponent;
        double x, rounded;
    };
    for (auto [exponent, x, rounded] : {Case{-2, 2.675, 2.68},
                                        {-2, -2.675, -2.68},
                                        {-2, 1.005, 1.01},
                                        {-2, 0.015, 0.02},
                                        {-2, 0.0049999, 0},
                                        {-2, 0.0049999991, 0.01},
                                        {0, 0.5, 1},
                                        {0, -0.5, -1}})
        EXPECT_DOUBLE_EQ(RoundDecimal(exponent, x), rounded) << x;
    EXPECT_TRUE(MoneyEqual(10.004, 10.00));
    EXPECT_FALSE(MoneyEqual(10.006, 10.00));
}
