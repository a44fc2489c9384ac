#include "engine/table.h"
#include "support/database.h"
#include <gtest/gtest.h>

TEST(Filter, UnderstandsWhatUsersAndCodeWrite)
{
    TestDatabase db;
    Table entries(db, "KSIEGA");
    entries.open();
    struct Row {
        const char *number;
        QVariant amount;
        QVariant date;
        QVariant kind;
        QVariant flag;
    };
    for (const Row &row : {Row{"X", 10, QDate(2024, 1, 31), 0, true}, Row{"x", 12.5, QDate(2024, 2, 1), 1, false},
                           Row{"XY", {}, {}, {}, {}}, Row{"O'Hara", -3, QDate(2023, 12, 31), 2, true}}) {
        entries.append();
        entries["Nr dowodu"] = QString::fromUtf8(row.number);
        entries["Przychod"].setValue(row.amount);
        entries["Data wpisu"].setValue(row.date);
        entries["Rodzaj"].setValue(row.kind);
        entries["Korekta"].setValue(row.flag);
        entries.post();
    }
    entries.setFiltered(true);
    const auto shown = [&](const char *filter) {
        entries.setFilter(QString::fromUtf8(filter));
        QString keys;
        for (entries.first(); !entries.eof(); entries.next())
            keys += entries["@I"].asString();
        return keys;
    };
    const std::pair<const char *, const char *> cases[] = {
        {"", "1234"},
        {"(*)", "1234"},
        {"[Nr dowodu]='X'", "1"},
        {"[nr DOWODU]='X*'", "13"},
        {"[Nr dowodu]<>'X*'", "24"},
        {"[Nr dowodu]='O''Hara'", "4"},
        {"([Przychod]>10)OR([Przychod]<-2.5)", "24"},
        {"[Przychod]=12,5 and not [Korekta]=true", "2"},
        {"Przychod >= 10", "12"},
        {"[Data wpisu]>=01-02-2024", "2"},
        {"[Data wpisu]<01.02.2024", "14"},
        {"[Data wpisu]=NULL", "3"},
        {"[Data wpisu]<>NULL AND [@I]<3", "12"},
        {"([Rodzaj] IS NULL) or ([Rodzaj]=0)", "13"},
        {"[Rodzaj]<>0", "234"}, // what has no value is not 0
        {"[Rodzaj]<1", "1"},
        {"[Korekta]=FALSE", "23"}, // but it is not true either
        {"[Korekta]<>FALSE", "14"},
        {"[Korekta]=True AND [Korekta] IS NOT NULL", "14"},
        {"NOT([Rodzaj]=1 OR [Rodzaj]=2)", "13"},
        {"[Przychod]=[Rodzaj]", "3"},
        {"3>=[@I]AND[@I]>1", "23"},
    };
    for (const auto &[filter, rows] : cases)
        EXPECT_EQ(shown(filter), rows) << filter;

    const int count = entries.recordCount();
    for (const char *bad : {"[Nie ma]=1", "[Lp]=", "[Lp]=1 OR", "([Lp]=1", "[Lp]='x'", "[Data wpisu]>32-01-2024", "1=1",
                            "[Lp]=1; DROP TABLE x", "[Lp] LIKE 5"}) {
        try {
            entries.setFilter(bad);
            ADD_FAILURE() << bad;
        } catch (const Error &error) {
            EXPECT_EQ(error.kind, ErrorKind::InvalidFilter) << bad;
        }
        EXPECT_EQ(entries.recordCount(), count) << "a bad filter changes nothing";
    }
}

TEST(Filter, LayersHoldWhateverTheTextSays)
{
    TestDatabase db;
    Table entries(db, "KSIEGA");
    entries.open();
    for (int i = 1; i <= 4; ++i) {
        entries.append();
        entries["Lp"] = i;
        entries.post();
    }
    entries.setFilterLayer("rights", "[Lp]>1");
    entries.setFilter("[Lp]=1 OR [Lp]=2");
    entries.setFiltered(true);
    EXPECT_EQ(entries.recordCount(), 1);
    entries.setSqlLayer("window", "\"Lp\"<?", {4});
    entries.setFiltered(false);
    EXPECT_EQ(entries.recordCount(), 2);
    entries.edit();
    entries["Lp"] = 9; // leaves the filter
    entries.post();
    EXPECT_EQ(entries.recordCount(), 1);
    entries.setFilterLayer("rights", "");
    entries.setSqlLayer("window", "");
    EXPECT_EQ(entries.recordCount(), 4);
    entries.setIndexFieldNames("Lp");
    entries.setSqlLayer("window", "\"Lp\" BETWEEN ? AND ?", {2, 5});
    EXPECT_EQ(entries.recordCount(), 2);
    entries.setSqlLayer("window", "");
    EXPECT_EQ(entries.recordCount(), 4);
}
