/*
 * Checks that numberRows gives the same rows inside and outside a transaction, and that they agree
 * with the table. The fixture fills one table by a rule, so what a row must hold can be worked out
 * from its key. Both tests pass their read to expectSame, which runs it twice and compares the
 * results; one also checks single rows, the other compares sums with those added up here row by
 * row.
 */
#include "engine/numberrows.h"
#include "support/database.h"
#include <gtest/gtest.h>

namespace {

/// Entries with gaps, and a null now and then.
class NumberRowsTest : public testing::Test {
protected:
    NumberRowsTest()
    {
        // Keys that leave 3 when divided by 11 get no row, so 14 is missing. Months run from 1 to
        // 9, which is why one digit after the 0 is enough.
        db->exec(R"(
            WITH RECURSIVE "n"("i") AS (SELECT 1 UNION ALL SELECT "i"+1 FROM "n" WHERE "i"<2000)
            INSERT INTO firm."KSIEGA"("@I","Rodzaj","Sposob rozlicz. vat","Data wpisu","Przychod")
            SELECT "i", "i"%3, CASE WHEN "i"%7<>0 THEN "i"%5 END,
                   CASE WHEN "i"%10<>0 THEN '2021-0'||("i"%9+1)||'-28' END, CASE WHEN "i"%4<>0 THEN "i"%1000*0.07 END
            FROM "n" WHERE "i"%11<>3)");
        for (int key = 2500; key > 0; key -= 2) // half of them, and some that there are none of
            keys << key;
    }
    /// By several threads, and by this one, whose changes nobody else sees.
    template <class Read> static void expectSame(Database &db, const QString &folder, Read read)
    {
        const auto bySeveral = read();
        EXPECT_GT(bySeveral.size(), 5u);
        const Transaction alone(db, folder);
        EXPECT_EQ(read(), bySeveral);
    }

    TestDatabase db;
    QList<int> keys;
};

const QString these = R"( FROM firm."KSIEGA" WHERE "@I" IN (SELECT value FROM json_each(?1)))";

} // namespace

TEST_F(NumberRowsTest, SayWhatTheTableSays)
{
    expectSame(db, db.firmFolder(), [&] {
        return numberRows<int, std::optional<int>, QDate, Currency>(
            db, R"(SELECT "@I","Sposob rozlicz. vat","Data wpisu","Przychod")" + these + R"( ORDER BY "@I")",
            keyParts(db, keys));
    });
    const auto rows = numberRows<int, std::optional<int>, QDate, Currency>(
        db, R"(SELECT "@I","Sposob rozlicz. vat","Data wpisu","Przychod" FROM firm."KSIEGA" WHERE "@I"=?1)",
        {{28}, {14}, {10}});
    using Row = decltype(rows)::value_type;
    // Rows follow the order of the parts, and the missing 14 adds none. 28 divides by 7 and by 4,
    // so one column is null and the amount reads as 0, and 28%9+1 gives month 2. For 10 the date
    // is null, and 10*0.07=0.70 is 7000 raw.
    EXPECT_EQ(rows,
              (std::vector<Row>{{28, std::nullopt, QDate(2021, 2, 28), 0}, {10, 0, QDate(), Currency::fromRaw(7000)}}));
}

TEST_F(NumberRowsTest, AddUpWhatIsAlike)
{
    std::map<std::pair<int, QDate>, std::pair<Currency, Currency>> sums;
    for (const auto &[kind, day, revenue] : numberRows<int, QDate, Currency>(
             db, R"(SELECT "Rodzaj","Data wpisu","Przychod")" + these, keyParts(db, keys))) {
        sums[{kind, day}].first += revenue;
        sums[{kind, day}].second += 1;
    }
    std::map<std::pair<int, QDate>, std::pair<Currency, Currency>> summed;
    expectSame(db, db.firmFolder(), [&] {
        // The read runs twice; without this the second run would add to the sums of the first.
        summed.clear();
        for (const auto &[kind, day, revenue, count] : numberRows<int, QDate, Currency, Currency>(
                 db, R"(SELECT "Rodzaj","Data wpisu","Przychod",1)" + these, keyParts(db, keys), NumberRows::Summed)) {
            // Adding here again lets a kind and day come in more than one row. The constant 1 in
            // the SELECT, once summed, is the number of rows.
            summed[{kind, day}].first += revenue;
            summed[{kind, day}].second += count;
        }
        return summed;
    });
    EXPECT_EQ(summed, sums);
}
