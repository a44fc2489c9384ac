#include "engine/columnsearch.h"
#include "engine/condition.h"
#include "engine/query.h"
#include "engine/readtogether.h"
#include "engine/table.h"
#include "support/database.h"
#include "support/statements.h"
#include <gtest/gtest.h>

namespace {

/// Entries with gaps between their keys, so many that a list keeps their places by key.
class LongLists : public testing::Test {
protected:
    LongLists()
    {
        db->exec(R"(
            WITH RECURSIVE "n"("i") AS (SELECT 1 UNION ALL SELECT "i"+1 FROM "n" WHERE "i"<9000)
            INSERT INTO firm."KSIEGA"("@I","@P","Data wpisu","Nr dowodu","Przychod")
            SELECT "i", CASE WHEN "i"%301=0 THEN 1 ELSE 0 END,
                   CASE WHEN "i"%97<>0 THEN date('2020-01-01', ("i"*7919%700)||' days') END,
                   CASE WHEN "i"%89<>0 THEN substr('ŁódźlodzŻółćzolcĄęaeŚsŃn', "i"*31%20+1, 4) END,
                   CASE WHEN "i"%83<>0 THEN "i"%1000/100.0 END
            FROM "n" WHERE "i"%11<>3)");
    }

    static std::vector<int> keysOf(const Table &table)
    {
        std::vector<int> keys;
        for (int row = 0; row < table.recordCount(); ++row) {
            const RowPeek peek(table, row);
            keys.push_back(table.bookmark().key.first().toInt());
        }
        return keys;
    }
    std::vector<int> keysWhere(const QString &conditions) const
    {
        std::vector<int> keys;
        for (const QVariantList &row : db->select(R"(SELECT "@I" FROM firm."KSIEGA" WHERE )" + conditions))
            keys.push_back(row[0].toInt());
        return keys;
    }

    TestDatabase db;
};

} // namespace

TEST_F(LongLists, ShowWhatTheTableHas)
{
    for (const auto &[order, filter, conditions] :
         std::initializer_list<std::tuple<const char *, const char *, QString>>{
             {"", "", "1"},
             {"Data wpisu", "[Data wpisu]>='01-02-2020'", R"("Data wpisu">='2020-02-01')"},
             {"Data wpisu", "[Przychod]>0,05", R"("Przychod">0.05)"},
             {"", "([Data wpisu]>='01-02-2020')AND([Data wpisu]<'20-11-2021')",
              R"("Data wpisu">='2020-02-01' AND "Data wpisu"<'2021-11-20')"},
             {"Nr dowodu", "[@I]<>7", R"("@I"<>7)"},
             {"", "[Data wpisu]>'01-01-2030'", "0"}}) {
        SCOPED_TRACE(filter);
        Table entries(db, "KSIEGA");
        entries.setIndexFieldNames(order);
        entries.setFilter(filter);
        entries.setFiltered(true);
        entries.open();
        const std::vector<int> keys = keysOf(entries);
        const QString sortedBy = QString(order).isEmpty() ? R"("@I")" : '"' + QString(order) + R"(","@I")";
        EXPECT_TRUE(keys == keysWhere(conditions + " ORDER BY " + sortedBy));

        std::vector<int> found;
        for (const int place : entries.rowsWhere(R"(upper("Nr dowodu") LIKE ?)", {"%ÓŁ%"}))
            found.push_back(keys[size_t(place)]);
        EXPECT_TRUE(found == keysWhere(conditions + R"( AND upper("Nr dowodu") LIKE '%ÓŁ%' ORDER BY )" + sortedBy));

        const QList<const Field *> numbers{&entries["Przychod"]};
        const auto sumsWhere = [&](const QString &which) {
            const QString sql = R"(SELECT sum("Przychod") FROM firm."KSIEGA" WHERE )" + which;
            return QList{Currency::fromDouble(db->value(sql).toDouble())};
        };
        EXPECT_EQ(entries.columnSums(numbers), sumsWhere(conditions));
        EXPECT_EQ(entries.columnSums(numbers, R"("@P"=1)"), sumsWhere(conditions + R"( AND "@P"=1)"));
        EXPECT_EQ(entries.columnSums(numbers, R"("@P"=5)"), sumsWhere(conditions)) << "there is none";
        EXPECT_TRUE(entries.columnSums({}).isEmpty()) << "a list without numbers";
        int count = 0;
        Currency sum;
        for (const auto &alike : entries.alikeRows({R"("Data wpisu")", R"("@P")"}, numbers, {})) {
            count += alike.count;
            sum += alike.sums[0];
        }
        EXPECT_EQ(count, int(keys.size()));
        EXPECT_EQ(QList{sum}, sumsWhere(conditions));
    }
}

TEST_F(LongLists, FindWhatManyRowsOfAnotherTableSay)
{
    db->exec(R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Data wpisu") SELECT 10000-"@I","@I","Data wpisu"
                FROM firm."KSIEGA")");
    Table positions(db, "KSIEGPOZ");
    positions.setIndexName("Data wpisu");
    positions.open();
    const Field &number = positions["Nr dowodu"];
    for (const char *text : {"ó", "łódź"}) {
        const auto found = rowsThatMayContain(positions, number, text, TextPart::Fragment);
        ASSERT_TRUE(found);
        for (size_t i = 0; i < found->size(); i += 50) {
            const RowPeek peek(positions, found->at(i));
            EXPECT_TRUE(number.asString().contains(text, Qt::CaseInsensitive)) << number.asString();
        }
        EXPECT_EQ(int(found->size()),
                  db->value(R"(SELECT count(*) FROM firm."KSIEGA" WHERE upper("Nr dowodu") LIKE upper(?))",
                            {u'%' + QString(text) + u'%'})
                      .toInt());
    }
}

TEST_F(LongLists, OfAQueryReadOnlyTheirKeys)
{
    for (const auto &[order, sql] : std::initializer_list<std::pair<QList<Query::Order>, const char *>>{
             {{{"Data wpisu", true}, {"Przychod"}, {"@I"}}, R"("Data wpisu" DESC,"Przychod","@I")"},
             {{{"Mark", true}, {"@I", true}}, R"(nullif("@P",0) DESC,"@I" DESC)"},
             {{{"Same", true}, {"@I"}}, R"("Nr dowodu" DESC,"@I")"}}) {
        Query query(db);
        query.sql = {R"(SELECT A."@I",A."Data wpisu",A."Przychod",B."Nr dowodu" AS "Same",
CASE WHEN 1=(SELECT E."@P" FROM firm."KSIEGA" E WHERE E."@I"=A."@I") THEN 'P' END AS "Mark"
FROM firm."KSIEGA" A LEFT JOIN firm."KSIEGA" B ON B."@I"=A."@I" WHERE A."@I">:From)"};
        query.rowKey = "@I";
        query.order = order;
        query.setParameter("From", 20);
        const StatementsRun run(db);
        query.open();
        std::vector<int> keys;
        for (int row = 0; row < query.recordCount(); ++row) {
            const RowPeek peek(query, row);
            keys.push_back(query["@I"].asInteger());
        }
        EXPECT_EQ(run.texts.filter("SELECT *").size(), 0);
        EXPECT_TRUE(keys == keysWhere(QString(R"("@I">20 ORDER BY )") + sql)) << sql;
        EXPECT_EQ(query.rowsWhere({R"("Mark"=?)", {"P"}}).value().size(), keysWhere(R"("@I">20 AND "@P"=1)").size());
    }
}

TEST_F(LongLists, FollowWhatChanges)
{
    Database other(db.root());
    other.setFirmFolder(db.firmFolder());
    const UsesCountedByHand there(other);
    const std::pair<const char *, std::function<void(Table &)>> changes[]{
        {"none", [](Table &) {}},
        {"one deletes", [](Table &entries) { entries.remove(); }},
        {"one adds",
         [](Table &entries) {
             entries.append();
             entries["Przychod"] = 5;
             entries.post();
         }},
        {"one inserts",
         [](Table &entries) {
             entries.insert();
             entries["Przychod"] = 5;
             entries.post();
         }},
        {"another deletes the first",
         [&](Table &entries) { other.exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=?)", {entries["@I"].asInteger()}); }},
        {"another adds",
         [&](Table &) { other.exec(R"(INSERT INTO firm."KSIEGA"("@I") VALUES(next_key('firm','KSIEGA')))"); }},
    };
    for (const auto &[name, change] : changes)
        for (const bool isRefreshed : {false, true}) {
            Table entries(db, "KSIEGA");
            entries.open();
            const int first = db->value(R"(SELECT min("@I") FROM firm."KSIEGA")").toInt();
            EXPECT_EQ(entries["@I"].asInteger(), first);
            change(entries);
            if (!isRefreshed)
                entries.locateKnown("@I", {first + 20});
            entries.refresh();
            Table fresh(db, "KSIEGA");
            fresh.open();
            EXPECT_TRUE(keysOf(entries) == keysOf(fresh)) << name;
        }
}

/// Modules often begin a part of their transaction for nothing.
TEST_F(LongLists, AreReadAgainOnlyWhereSomethingWasTakenBack)
{
    const UsesCountedByHand counted(db);
    Table entries(db, "KSIEGA");
    entries.open();
    const std::vector<int> before = keysOf(entries);
    const int count = int(before.size());
    {
        const Transaction together(db, db.firmFolder());
        db->exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=7)");
        entries.refresh();
        {
            const StatementsRun run(db);
            {
                const Transaction nothing(db, db.firmFolder());
            }
            EXPECT_EQ(run.texts.filter(R"(SELECT "@I")").size(), 0);
        }
        {
            const Transaction part(db, db.firmFolder());
            Transaction inner(db, db.firmFolder());
            db->exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=8)");
            inner.commit();
            entries.refresh();
            EXPECT_EQ(entries.recordCount(), count - 2);
        }
        EXPECT_EQ(entries.recordCount(), count - 1);
    }
    EXPECT_TRUE(keysOf(entries) == before);
}

TEST_F(LongLists, TakeANewRowIntoItsPlace)
{
    Database other(db.root());
    other.setFirmFolder(db.firmFolder());
    const UsesCountedByHand there(other), here(db);
    for (const char *order : {"", "Data wpisu", "@Nr dowodu"})
        for (const QDate day : {QDate(2021, 11, 30), QDate(2021, 3, 5), QDate()})
            for (const bool isAlone : {true, false}) {
                SCOPED_TRACE(QString("%1 %2 %3").arg(order, day.toString(Qt::ISODate)).arg(isAlone).toStdString());
                Table entries(db, "KSIEGA");
                entries.setIndexName(order);
                entries.open();
                entries.insert();
                entries["Data wpisu"] = day;
                entries["Nr dowodu"] = "Łódź";
                if (!isAlone)
                    other.exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=(SELECT min("@I") FROM firm."KSIEGA"))");
                entries.post();
                const int key = entries["@I"].asInteger();
                entries.refresh();
                Table fresh(db, "KSIEGA");
                fresh.setIndexName(order);
                fresh.open();
                EXPECT_TRUE(keysOf(entries) == keysOf(fresh));
                EXPECT_EQ(entries["@I"].asInteger(), key);
            }
}

TEST_F(LongLists, TheCurrentRowStaysWhateverOthersDo)
{
    Database other(db.root());
    other.setFirmFolder(db.firmFolder());
    const UsesCountedByHand there(other), here(db);
    int row = 0;
    const std::pair<const char *, std::function<void(Table &)>> steps[]{
        {"refresh", [](Table &entries) { entries.refresh(); }},
        {"cancel",
         [](Table &entries) {
             entries.append();
             entries.cancel();
         }},
        {"edit",
         [](Table &entries) {
             entries.edit();
             entries.cancel();
         }},
        {"a refused post",
         [&](Table &entries) {
             entries.setNextKey(row);
             entries.append();
             EXPECT_THROW(entries.post(), Error);
             entries.cancel();
         }},
        {"given up",
         [this](Table &) {
             const Transaction together(db, db.firmFolder());
             db->exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=7000)");
         }},
        {"filter",
         [&](Table &entries) {
             entries.setFilter("[@I]>8000");
             entries.setFiltered(true);
             EXPECT_EQ(entries["@I"].asInteger(), 8'001);
             entries.setFiltered(false);
             entries.locateKnown("@I", {row});
         }},
    };
    for (const auto &[name, step] : steps)
        for (const auto &[key, next] : {std::pair(8'001, 8'002), std::pair(9'000, 9'000)})
            for (const int deleted : {0, 1, 3}) {
                SCOPED_TRACE(QString("%1 %2 %3").arg(name).arg(key).arg(deleted).toStdString());
                row = key;
                Table entries(db, "KSIEGA");
                entries.open();
                ASSERT_TRUE(entries.locateKnown("@I", {row}));
                if (deleted > 0)
                    other.exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I" IN
                                      (SELECT "@I" FROM firm."KSIEGA" ORDER BY "@I" LIMIT ?))",
                               {deleted});
                step(entries);
                EXPECT_EQ(entries["@I"].asInteger(), row);
                entries.refresh();
                EXPECT_EQ(entries["@I"].asInteger(), row);
                entries.next();
                EXPECT_EQ(entries["@I"].asInteger(), next);
            }

    Table entries(db, "KSIEGA");
    entries.open();
    other.exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"<100)");
    entries.last();
    entries.edit();
    EXPECT_EQ(entries["@I"].asInteger(), 9'000);
    entries.cancel();
}
