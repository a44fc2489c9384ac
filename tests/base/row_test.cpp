/*
 * Finds columns in any case and converts values to the type asked for; a missing column reads as
 * null and zero, and set() replaces the value under another spelling.
 */
#include "base/row.h"
#include <gtest/gtest.h>

TEST(Row, ReadsValuesByColumnWhateverTheCase)
{
    Row row{{"S_zw", QVariant::fromValue(1200.50_zl)}, {"Miesiac", 3}, {"Zwrot", false}};
    EXPECT_EQ(row["s_ZW"].asCurrency(), 1200.50_zl);
    EXPECT_EQ(row["S_zw"].asString(), "1200.5");
    EXPECT_EQ(row["Miesiac"].asCurrency(), 3_zl);
    EXPECT_FALSE(row["Zwrot"].isNull());
    EXPECT_TRUE(row["Przyspiesz"].isNull());
    EXPECT_EQ(row["Przyspiesz"].asCurrency(), 0_zl);
    row.set("S_ZW", Currency(7));
    EXPECT_EQ(row["S_zw"].asString(), "7");
}
