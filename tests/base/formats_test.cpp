/*
 * Writes amounts and dates in the Polish way, reads back what people type, and swaps the formats
 * for the length of a scope.
 */
#include "base/errors.h"
#include "base/formats.h"
#include <gtest/gtest.h>

TEST(Formats, WriteAmountsAndDatesOneWay)
{
    EXPECT_EQ(formatMoney(1234567.895_zl), "1 234 567,90 zł");
    EXPECT_EQ(formatAmount(-123_zl, 0), "-123");
    EXPECT_EQ(formatDate(QDate(2012, 3, 4)), "04-03-2012");
    EXPECT_EQ(formatDate({}), "");
}

TEST(Formats, ReadWhatWasTyped)
{
    // A two-digit year 12 means 2012, with separators or without.
    for (const char *text : {"04-03-2012", "4.3.12", "2012-03-04", " 4/3/2012 ", "04032012", "040312"})
        EXPECT_EQ(parseDate(QString::fromUtf8(text)), QDate(2012, 3, 4)) << text;
    for (const char *text : {"31-02-2012", "04-03-201"}) // a digit is missing
        EXPECT_THROW(parseDate(text), Error) << text;
    EXPECT_THROW(parseAmount(QStringLiteral("1O")), Error);
}

TEST(Formats, GuardRestores)
{
    {
        Formats point;
        point.decimalPoint = u'.';
        point.thousands = {};
        // The guard needs a name: a temporary would restore the old formats at once.
        FormatsGuard guard(point);
        EXPECT_EQ(formatAmount(1234.5_zl), "1234.50");
    }
    EXPECT_EQ(formatAmount(1234.5_zl), "1 234,50");
}
