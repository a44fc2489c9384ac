/*
 * Checks that entries are numbered within their year by day and then by identifier, whatever is
 * changed in between. The fixture stores some 6000 entries whose written numbers start out right,
 * and the tests then add, move, remove and book on top of them. Two helpers judge the result: one
 * sets the shown number against a fresh count, the other counts rows whose stored number lags
 * behind the shown one. The two may disagree, as an early entry can leave thousands of rows
 * unwritten while what is shown must already be right.
 */
#include "ledger/ordinals.h"

#include "booksfixture.h"
#include "core/writeout.h"
#include "ledger/booking.h"
#include <random>

namespace {

/// 20 entries a day from January to October 2014, and a few of 2013 and 2015.
struct OrdinalsTest : BooksTest {
    OrdinalsTest()
    {
        // Twenty rows a day fill 300 days, up to 27 October, and row i+1 gets number i+1. An entry
        // added in early January therefore shifts almost the whole book.
        storeUncounted(R"(WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i+1 FROM n WHERE i<5999)
                          INSERT INTO firm."KSIEGA"("@I","Data wpisu","Nr dowodu","Lp","Rodzaj")
                          SELECT i+1,date('2014-01-01','+'||(i/20)||' days'),'A '||(i+1),i+1,1 FROM n)");
        storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Lp","Rodzaj")
                          VALUES(6001,'2013-12-30',1,1),(6002,'2013-12-31',2,1),(6003,'2015-01-02',1,1))");
        storeUncounted(R"(INSERT INTO firm."DOWWEW"("@I","@I_KSIEGI","Lp") VALUES(1,30,30),(2,5000,5000))");
    }

    /// Entries that show another number than a fresh count gives them, and documents that don't follow.
    static std::string wrongOnes()
    {
        // IS DISTINCT FROM also reports a missing number, which <> would pass over.
        return stored(R"(SELECT "@I","shown","n" FROM (SELECT "@I",)" + numberSql("k") + R"( AS "shown",
                         row_number() OVER (PARTITION BY substr("Data wpisu",1,4) ORDER BY "Data wpisu","@I") AS "n"
                         FROM firm."KSIEGA" AS "k") AS "numbers" WHERE "shown" IS DISTINCT FROM "n" LIMIT 5)")
            + stored(R"(SELECT "d"."@I_KSIEGI","d"."Lp" FROM firm."DOWWEW" AS "d" JOIN firm."KSIEGA" AS "k"
                        ON "k"."@I"="d"."@I_KSIEGI" WHERE "d"."Lp" IS DISTINCT FROM )"
                     + numberSql("k"));
    }
    static int unwritten()
    {
        return database().value(R"(SELECT count(*) FROM firm."KSIEGA" AS "k" WHERE "Lp"<>)" + numberSql("k")).toInt();
    }
};

} // namespace

TEST_F(OrdinalsTest, AreThoseOfAFreshCountAfterEveryChange)
{
    std::mt19937 random(43);
    // Runs from 28 December 2013 to 6 January 2015, so that entries also move across both turns of
    // the year.
    const auto anyDay = [&] { return QDate(2013, 12, 28).addDays(int(random() % 375)); };
    // The entry may have been removed by an earlier change. Then locate fails and the round falls
    // through to the last branch, which may write out instead.
    const auto anyEntry = [&] { return entries.locate("@I", {int(random() % 6000) + 1}); };
    open();
    for (int change = 0; change < 120; ++change) {
        const int what = int(random() % 6);
        SCOPED_TRACE(QString("change %1, %2").arg(change).arg(what).toStdString());
        if (what == 0) {
            add(EntryKind::Sale, anyDay(), 100);
        } else if (what == 1 && anyEntry()) {
            entries.edit();
            entries["Data wpisu"] = anyDay();
            entries.post();
        } else if (what == 2 && anyEntry()) {
            entries.remove();
        } else if (what == 3) { // other modules, several at once
            Transaction together(database(), database().firmFolder());
            std::vector<int> booked;
            for (int i = 0; i < 5; ++i)
                booked.push_back(BookEntry({.entered = anyDay(), .number = "DW", .positions = {{13, 50}}}));
            TakeBackEntry(booked[random() % 5]);
            together.commit();
        } else if (what == 4) {
            // Leaves its scope without a commit, so the numbers must also hold after an abandoned
            // booking.
            Transaction givenUp(database(), database().firmFolder());
            BookEntry({.entered = anyDay(), .number = "DW", .positions = {{13, 50}}});
        } else if (random() % 4 == 0) {
            writeOut();
            ASSERT_EQ(unwritten(), 0);
        }
        ASSERT_EQ(wrongOnes(), "");
        const QDate day = anyDay();
        ASSERT_EQ(RaisedNumbers().on(day), numbersRaised(day)) << "as printouts reckon";
        ASSERT_EQ(entries["Lp"].displayText(), numberOf(entries["@I"].asInteger()).toString());
    }
}

TEST_F(OrdinalsTest, AnEarlyEntryLeavesTheRestOfALargeBookUnwrittenUntilSomebodyReadsIt)
{
    // Rows 1 to 40 fill the first two days, so the new entry becomes 41 and the 5960 rows after it
    // move up by one.
    add(EntryKind::Sale, QDate(2014, 1, 2), 100);
    EXPECT_EQ(entries["Lp"].displayText(), "41");
    EXPECT_GT(unwritten(), 5000);
    ASSERT_TRUE(entries.locate("@I", {6000}));
    EXPECT_EQ(entries["Lp"].displayText(), "6001");

    entries.ApplyFilterText("[Lp]=6001"); // the conditions of a window are SQL on the file
    EXPECT_EQ(entries.recordCount(), 1);
    EXPECT_EQ(unwritten(), 0);
    BookEntry({.entered = {2014, 1, 2}, .number = "DW", .positions = {{13, 50}}});
    // After two early entries row 5999 has number 5999 + 2 = 6001 and replaces row 6000 under the
    // filter.
    EXPECT_EQ(entries["@I"].asInteger(), 5999) << "and they stay right";
}

TEST_F(OrdinalsTest, WhatAnEarlierVersionLeftUndoneIsFinished)
{
    storeUncounted(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=7)");
    // Names the days still to be renumbered. Without row 7 the later ones are one too high until
    // open() has dealt with them.
    database().exec("INSERT INTO firm.lidvar_renumber VALUES('2014-01-01','2014-12-31')");
    EXPECT_NE(wrongOnes(), "");
    open();
    EXPECT_EQ(wrongOnes(), "");
    EXPECT_EQ(unwritten(), 0);
}
