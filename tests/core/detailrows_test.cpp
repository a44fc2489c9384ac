#include "base/currency.h"
#include "core/detailrows.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

static ColumnValues vatRow(int rate, Currency net, QDate date = {})
{
    return {{"Vat%", rate}, {"Netto", QVariant::fromValue(net)}, {"Data Vat", date}};
}

/// Keys and amounts of an entry's VAT rows: "1:100 2:50".
static QString vatRows(int entry)
{
    QStringList rows;
    for (const QVariantList &row : database().select(
             R"(SELECT "@I","Netto","Data Vat" FROM firm."KSIEGVAT" WHERE "@IKsiega"=?1 ORDER BY 1)", {entry}))
        rows << row[0].toString() + ':' + row[1].toString() + row[2].toString();
    return rows.join(' ');
}

TEST(DetailRows, OnlyWhatDiffersIsWritten)
{
    const OpenDatabase db;
    const QDate day(2026, 3, 1);
    const auto store = [](const QList<ColumnValues> &rows) { return storeDetailRows("KSIEGVAT", "@IKsiega", 7, rows); };
    insertRow("KSIEGVAT", {{"@IKsiega", 8}, {"Netto", 1}}); // of another entry
    EXPECT_TRUE(store({vatRow(10, 100.5_zl), vatRow(9, 50_zl, day), vatRow(9, 50_zl, day)}));
    EXPECT_EQ(vatRows(7), "2:100.5 3:502026-03-01 4:502026-03-01");
    EXPECT_FALSE(store({vatRow(9, 50_zl, day), vatRow(9, 50_zl, day), vatRow(10, 100.5_zl)})) << "in any order";
    EXPECT_TRUE(store({vatRow(9, 50_zl, day), vatRow(10, 7_zl)}));
    EXPECT_EQ(vatRows(7), "2:7 3:502026-03-01") << "one of the twins stays";
    EXPECT_TRUE(store({}));
    EXPECT_EQ(vatRows(7) + vatRows(8), "1:1");
}
