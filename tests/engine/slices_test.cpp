#include "engine/columnsearch.h"
#include "engine/condition.h"
#include "engine/query.h"
#include "engine/readtogether.h"
#include "engine/table.h"
#include "support/database.h"
#include "support/statements.h"
#include <gtest/gtest.h>

namespace {

/// Entries enough for several threads, with gaps between their keys.
class SlicesTest : public testing::Test {
protected:
    SlicesTest()
    {
        db->exec(R"(
            WITH RECURSIVE "n"("i") AS (SELECT 1 UNION ALL SELECT "i"+1 FROM "n" WHERE "i"<35000)
            INSERT INTO firm."KSIEGA"("@I","@P","Data wpisu","Nr dowodu","Przychod")
            SELECT "i", CASE WHEN "i"%301=0 THEN 1 ELSE 0 END,
                   CASE WHEN "i"%97<>0 THEN date('2020-01-01', ("i"*7919%700)||' days') END,
                   CASE WHEN "i"%89<>0 THEN substr('ŁódźlodzŻółćzolcĄęaeŚsŃn', "i"*31%20+1, 4) END,
                   CASE WHEN "i"%83<>0 THEN "i"%1000/100.0 END
            FROM "n" WHERE "i"%11<>3)");
    }

    /// All that a list shows of its rows: their order, some that are searched for, and what they add up to.
    struct Shown {
        std::vector<int> keys, found, late;
        int firstFound = 0;
        QList<Currency> sums, highlighted;
        std::map<int, std::pair<int, QList<Currency>>> alike; ///< by the first row
        bool operator==(const Shown &) const = default;
    };
    static std::vector<int> keysOf(const Table &table)
    {
        std::vector<int> keys;
        for (int row = 0; row < table.recordCount(); ++row) {
            const RowPeek peek(table, row);
            keys.push_back(table.bookmark().key.first().toInt());
        }
        return keys;
    }
    static qsizetype keysRead(const StatementsRun &run) { return run.texts.filter("listed(").size(); }
    Shown shown(const QString &order, const QString &filter)
    {
        Table entries(db, "KSIEGA");
        entries.setIndexFieldNames(order);
        entries.setFilter(filter);
        entries.setFiltered(true);
        entries.open();
        Shown now;
        now.keys = keysOf(entries);
        now.found = entries.rowsWhere(R"(upper("Nr dowodu") LIKE ?)", {"%ÓŁ%"});
        now.late = entries.rowsWhere(R"("Data wpisu">?)", {QDate(2021, 2, 1)});
        now.firstFound = entries.locate("Przychod", {5.05}) ? entries.recNo() : 0;
        const QList<const Field *> numbers{&entries["@I"], &entries["Przychod"]};
        now.sums = entries.columnSums(numbers);
        now.highlighted = entries.columnSums(numbers, R"("@P"=1)");
        const auto alike = entries.alikeRows({R"("Data wpisu")", R"("@P")"}, {numbers[1]}, {});
        for (const auto &[row, count, sums] : alike)
            now.alike[row] = {count, sums};
        return now;
    }

    TestDatabase db;
};

} // namespace

TEST_F(SlicesTest, ShowTheSameAsOneThread)
{
    for (const auto &[order, filter] : std::initializer_list<std::pair<const char *, const char *>>{
             {"", ""},
             {"Data wpisu", ""},
             {"Data wpisu", "[@I]<>7"},
             {"Data wpisu", "[Data wpisu]>='01-02-2020'"},
             {"", "([Data wpisu]>='01-02-2020')AND([Data wpisu]<'20-11-2021')"},
             {"Data wpisu", "[Przychod]>0,05"},
             {"Data wpisu", "([Data wpisu]>='01-02-2020')AND(([Przychod]>5)AND([Data wpisu]<'01-11-2021'))"},
             {"", "(([Data wpisu]<'01-02-2020')OR([Przychod]>5))AND([Nr dowodu]<>'')"},
             {"Nr dowodu", ""},
             {"", "[Data wpisu]>'01-01-2030'"}}) {
        const Shown bySeveral = shown(order, filter);
        const Transaction alone(db, db.firmFolder()); // nobody else would see its changes
        const Shown byOne = shown(order, filter);
        EXPECT_EQ(byOne.keys.empty(), QString(filter).contains("2030"));
        EXPECT_EQ(byOne.firstFound > 0, !byOne.keys.empty());
        EXPECT_TRUE(bySeveral == byOne) << order << ' ' << filter;
    }
}

TEST_F(SlicesTest, FindWhatManyRowsOfAnotherTableSay)
{
    db->exec(R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Data wpisu") SELECT 40000-"@I","@I","Data wpisu"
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

/// Amounts, dates, codes and names are sorted as numbers, texts by the database.
TEST_F(SlicesTest, SortTheRowsOfAQueryAsTheDatabaseDoes)
{
    const QString select = R"(SELECT A."@I",A."Data wpisu",A."Przychod",A."Nr dowodu",B."Nr dowodu" AS "Same",
CASE WHEN 1=(SELECT E."@P" FROM firm."KSIEGA" E WHERE E."@I"=A."@I") THEN 'P' END AS "Mark"
FROM firm."KSIEGA" A LEFT JOIN firm."KSIEGA" B ON B."@I"=A."@I" WHERE A."@I">:From)";
    const QString names = R"(SELECT "@I" FROM firm."KSIEGA" ORDER BY "Nr dowodu","@I")";
    for (const auto &[order, sql] : std::initializer_list<std::pair<QList<Query::Order>, const char *>>{
             {{{"Data wpisu"}, {"@I"}}, R"("Data wpisu","@I")"},
             {{{"Data wpisu", true}, {"Przychod"}, {"@I"}}, R"("Data wpisu" DESC,"Przychod","@I")"},
             {{{"Przychod", true}, {"@I"}}, R"("Przychod" DESC,"@I")"},
             {{{"Mark", true}, {"@I", true}}, R"("Mark" DESC,"@I" DESC)"},
             {{{"Nr dowodu", true}, {"@I"}}, R"("Nr dowodu" DESC,"@I")"},
             {{{"@I", false, names}}, R"("Nr dowodu","@I")"},
             {{{"@I", true, names}}, R"("Nr dowodu" DESC,"@I" DESC)"}})
        for (const char *longTable : {"", R"(firm."KSIEGA")"}) {
            Query query(db);
            query.sql = QStringList{select};
            query.rowKey = "@I";
            query.order = order;
            query.longTable = longTable;
            query.setParameter("From", 20);
            const StatementsRun run(db);
            query.open();
            std::vector<int> keys;
            for (int row = 0; row < query.recordCount(); ++row) {
                const RowPeek peek(query, row);
                keys.push_back(query["@I"].asInteger());
            }
            EXPECT_EQ(run.texts.filter("SELECT *").size(), 0) << "only keys are read";
            std::vector<int> expected;
            Statement sorted(db,
                             R"(SELECT "@I" FROM firm."KSIEGA" A WHERE "@I">20 ORDER BY )"
                                 + QString(sql).replace(R"("Mark")", R"(nullif("@P",0))"));
            while (sorted.step())
                expected.push_back(int(sorted.integer(0)));
            EXPECT_TRUE(keys == expected) << sql << ' ' << longTable;
            const std::vector<int> marked = query.rowsWhere({R"("Mark"=?)", {"P"}}).value();
            EXPECT_EQ(int(marked.size()), db->value(R"(SELECT sum("@P") FROM firm."KSIEGA" WHERE "@I">20)").toInt());
        }
}

TEST_F(SlicesTest, BelongToOneMoment)
{
    Table entries(db, "KSIEGA");
    entries.open();
    const QList<const Field *> numbers{&entries["Przychod"]};
    const QList<Currency> before = entries.columnSums(numbers);
    Database other(db.root());
    other.setFirmFolder(db.firmFolder());
    {
        const ReadTogether together(db);
        db->value(R"(SELECT 1 FROM firm."KSIEGA")");
        other.exec(R"(UPDATE firm."KSIEGA" SET "Przychod"=1)");
        for (int i = 0; i < 20; ++i) // the other threads may come late
            ASSERT_EQ(entries.columnSums(numbers), before);
    }
    EXPECT_EQ(entries.columnSums(numbers), QList{Currency(entries.recordCount())});
}

/// A start of the program opens the tables, and mostly nobody looks at all their rows.
TEST_F(SlicesTest, AreReadWhenSomebodyAsksForMoreThanTheFirstRow)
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
                entries.locate("@I", {first + 20});
            entries.refresh();
            Table fresh(db, "KSIEGA");
            fresh.open();
            EXPECT_TRUE(keysOf(entries) == keysOf(fresh)) << name;
        }
}

/// Modules book into long tables that nobody looks at, and often begin a part of their transaction for nothing.
TEST_F(SlicesTest, AreReadAgainOnlyWhereSomethingWasTakenBack)
{
    const UsesCountedByHand counted(db);
    Table entries(db, "KSIEGA");
    entries.open();
    {
        const StatementsRun run(db);
        {
            const Transaction together(db, db.firmFolder());
            db->exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=1)");
        }
        EXPECT_EQ(keysRead(run), 0) << "nobody has asked for the rows";
    }
    const std::vector<int> before = keysOf(entries);
    const int count = int(before.size());
    entries.setFilter("[@I]=7");
    entries.setFiltered(true);
    {
        const StatementsRun run(db);
        entries.setFiltered(false); // as a window does that closes
        EXPECT_EQ(entries.recordCount(), count);
        EXPECT_EQ(keysRead(run), 0);
    }
    {
        const Transaction together(db, db.firmFolder());
        db->exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=7)");
        entries.refresh();
        {
            const StatementsRun run(db);
            {
                const Transaction nothing(db, db.firmFolder());
            }
            EXPECT_EQ(keysRead(run), 0);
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

/// Rows are stored in long lists that nobody looks at, and found there. Who looks later finds all in their places.
TEST_F(SlicesTest, ANewRowNeedsNoOthers)
{
    Database other(db.root());
    other.setFirmFolder(db.firmFolder());
    const UsesCountedByHand there(other), here(db);
    for (const char *order : {"", "Data wpisu", "@Nr dowodu"})
        for (const QDate day : {QDate(2021, 11, 30), QDate(2021, 3, 5), QDate(2020, 1, 1), QDate()})
            for (const bool isAlone : {true, false}) {
                SCOPED_TRACE(QString("%1 %2 %3").arg(order, day.toString(Qt::ISODate)).arg(isAlone).toStdString());
                Table entries(db, "KSIEGA");
                entries.setIndexName(order);
                entries.open();
                {
                    const StatementsRun run(db);
                    entries.locate("@I", {30'001});
                    entries.append();
                    entries.cancel();
                    entries.insert();
                    entries["Data wpisu"] = day;
                    entries["Nr dowodu"] = "Łódź";
                    if (!isAlone)
                        other.exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=(SELECT min("@I") FROM firm."KSIEGA"))");
                    entries.post();
                    const bool isCounted = isAlone && (day.isValid() || QString(order) != "Data wpisu");
                    EXPECT_TRUE(keysRead(run) == 0 || !isCounted);
                }
                const int key = entries["@I"].asInteger();
                Table fresh(db, "KSIEGA");
                fresh.setIndexName(order);
                fresh.open();
                const std::vector<int> keys = keysOf(fresh);
                fresh.locate("@I", {key});
                EXPECT_EQ(entries.recNo(), fresh.recNo());
                for (const int step : {-1, 2}) {
                    entries.moveBy(step);
                    fresh.moveBy(step);
                    EXPECT_EQ(entries["@I"].asInteger(), fresh["@I"].asInteger());
                }
                EXPECT_TRUE(keysOf(entries) == keys);
            }
}

TEST_F(SlicesTest, TheCurrentRowStaysWhateverOthersDo)
{
    Database other(db.root());
    other.setFirmFolder(db.firmFolder());
    const UsesCountedByHand there(other), here(db);
    int row = 0;
    const std::pair<const char *, std::function<void(Table &)>> steps[]{
        {"all are read", [](Table &entries) { keysOf(entries); }},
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
             db->exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"=20000)");
         }},
        {"filter",
         [&](Table &entries) {
             entries.setFilter("[@I]>30000");
             entries.setFiltered(true);
             EXPECT_EQ(entries["@I"].asInteger(), 30'001);
             entries.setFiltered(false);
             entries.locate("@I", {row});
         }},
    };
    for (const auto &[name, step] : steps)
        for (const auto &[key, next] : {std::pair(30'001, 30'002), std::pair(35'000, 35'000)})
            for (const int deleted : {0, 1, 3}) {
                SCOPED_TRACE(QString("%1 %2 %3").arg(name).arg(key).arg(deleted).toStdString());
                row = key;
                Table entries(db, "KSIEGA");
                entries.open();
                ASSERT_TRUE(entries.locate("@I", {row}));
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

    for (const bool isRead : {true, false}) {
        Table entries(db, "KSIEGA");
        entries.open();
        other.exec(R"(DELETE FROM firm."KSIEGA" WHERE "@I"<100)");
        entries.last();
        EXPECT_TRUE(!isRead || entries["@I"].asInteger() == 35'000);
        entries.edit();
        EXPECT_EQ(entries["@I"].asInteger(), 35'000);
        entries.cancel();
        other.exec(R"(INSERT INTO firm."KSIEGA"("@I") VALUES(1),(2))");
    }
}
