// Large books keep what a month adds up to. Whatever changes, and whoever writes it, the sums are those of the tables.

#include "engine/copies.h"
#include "engine/files/fileconnection.h"
#include "engine/files/tablefiles.h"
#include "engine/restructure.h"
#include "ledger/columngroups.h"
#include "ledger/daysums.h"
#include "ledger/readahead.h"
#include "ledger/registerrows.h"
#include "support/booksfixture.h"
#include <QTemporaryDir>

using enum EntryKind;

namespace {

// Compares the sums that the program gives with the same sums reckoned by plain SQL from the
// tables. Each pair of methods must write its lines in the same form and order, as they are
// compared as text.
struct MonthSumsTest : BooksTest {
    MonthSumsTest()
    {
        // Two entries alone wouldn't make large books. This row has no date, VAT or positions, so
        // it adds nothing to any sum.
        storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I") VALUES(20001))"); // as if there had been so many
        sale = add(Sale, QDate(2014, 2, 10), 1000);
        add(Purchase, QDate(2014, 3, 5), 200);
    }
    void SetUp() override
    {
        // GTEST_SKIP() only returns from the function that it stands in. In SetUp() that also
        // keeps the test's body from running.
        if (areTestsOnServer())
            GTEST_SKIP() << "a server keeps none";
    }

    /// Month, kind of entry, net, VAT.
    static std::string registers()
    {
        // The map adds up rows of the same month and kind, and sorts them by month and then by
        // kind, as the query in registersInTables() groups them.
        std::map<std::pair<int, int>, VatAmounts> sums;
        const YearRegisters months = registersOfYear(2014);
        for (int month = 0; month < 12; ++month)
            for (const RegisterRow &row : months[std::size_t(month)])
                sums[{month + 1, int(row.entry)}] += VatAmounts{row.net, row.vat};
        QStringList lines;
        for (const auto &[place, sum] : sums)
            lines << QString("%1 %2 %3 %4")
                         .arg(place.first)
                         .arg(place.second)
                         .arg(sum.net.toString(), sum.vat.toString());
        return lines.join('\n').toStdString();
    }
    static std::string registersInTables()
    {
        // The month is cut out of the date's text: '2014-02-10' gives 02, and the cast makes it 2.
        // Entries marked as fiscal receipts are left out, and a NULL mark counts as none.
        return stored(R"(SELECT CAST(substr(v."Data Vat",6,2) AS INTEGER),k."Rodzaj",printf('%.2f',sum(v."Netto")),
                                printf('%.2f',sum(v."Vat"))
                         FROM firm."KSIEGVAT" v JOIN firm."KSIEGA" k ON k."@I"=v."@IKsiega"
                         WHERE v."Data Vat" LIKE '2014%' AND coalesce(k."Paragon_fiskalny",0)=0 GROUP BY 1,2)");
    }
    /// Day, column, net.
    static std::string columns()
    {
        QStringList lines;
        for (const auto &[place, net] : daySumsOf(database().firmFolder(), 2014))
            lines << QString("%1 %2 %3").arg(place.first.toString(Qt::ISODate)).arg(place.second).arg(net.toString());
        return lines.join('\n').toStdString();
    }
    static std::string columnsInTables()
    {
        // Positions without a column are left out here, while groupsInTables() counts them under
        // -1.
        return stored(R"(SELECT k."Data wpisu",p."Kolumna",printf('%.2f',sum(p."Netto"))
                         FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
                         WHERE k."Data wpisu" LIKE '2014%' AND p."Kolumna" IS NOT NULL GROUP BY 1,2)");
    }
    /// Contract or event, column, entries, net.
    static std::string groups(ColumnsBy by)
    {
        std::map<std::pair<int, int>, std::pair<int, Currency>> sums;
        for (const auto &[group, column, entries, net] :
             groupedColumns(database().firmFolder(), by, QDate(2014, 1, 1), QDate(2014, 12, 31))) {
            // The same group and column may come more than once, so entries and amounts are added
            // up. No column becomes -1, as in the query.
            auto &sum = sums[{group, column.value_or(-1)}];
            sum.first += entries;
            sum.second += net;
        }
        QStringList lines;
        for (const auto &[place, sum] : sums)
            lines
                << QString("%1 %2 %3 %4").arg(place.first).arg(place.second).arg(sum.first).arg(sum.second.toString());
        return lines.join('\n').toStdString();
    }
    static std::string groupsInTables(const char *key)
    {
        // The key is a column's name, put into the text of the query; NULL counts as group 0. An
        // entry counts once however many positions it has in a column: with 11 and 2.5 in column 7
        // of event 4 the line is "4 7 1 13.50".
        return stored(QString(R"(SELECT coalesce(%1,0),coalesce(p."Kolumna",-1),count(DISTINCT k."@I"),
                                        printf('%.2f',coalesce(sum(p."Netto"),0))
                                 FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
                                 WHERE k."Data wpisu" BETWEEN '2014-01-01' AND '2014-12-31' GROUP BY 1,2)")
                          .arg(key));
    }
    // Reading comes first, since it fills in the sums that a change has dropped. Then each table
    // must hold 12 rows, one for each month, even those without entries. So the next change always
    // meets a full set of sums, and one that fails to drop its month shows as a wrong amount.
    static void expectRight(const char *after)
    {
        EXPECT_EQ(registers(), registersInTables()) << after;
        EXPECT_EQ(columns(), columnsInTables()) << after;
        EXPECT_EQ(groups(ColumnsBy::Contract), groupsInTables(R"(p."@IKontrakt")")) << after;
        EXPECT_EQ(groups(ColumnsBy::Event), groupsInTables(R"(k."@IZdarzenie1")")) << after;
        for (const char *table : {"registers", "debts", "columns"})
            EXPECT_EQ(stored(QString("SELECT count(*) FROM firm.lidvar_%1").arg(table)), "12") << table << after;
    }

    // Key of the February sale, to which the tests apply their changes.
    int sale = 0;
};

} // namespace

TEST_F(MonthSumsTest, FollowWhatChanges)
{
    expectRight("the first time");
    // Each statement builds on those before it: row 900 is inserted before it is changed, column 8
    // is set before it is deleted by, and the entry itself goes last. "?1>0" is true for any key
    // and lets a statement that doesn't need the sale take the same parameter.
    for (const char *change : {
             R"(UPDATE firm."KSIEGVAT" SET "Vat"=99 WHERE "@IKsiega"=?1)",
             R"(UPDATE firm."KSIEGVAT" SET "Data Vat"='2014-04-01' WHERE "@IKsiega"=?1)",
             R"(INSERT INTO firm."KSIEGVAT"("@I","@IKsiega","Rodzaj","Vat%","Netto","Vat","Data Vat")
                VALUES(900,?1,1,10,-50,-11.5,'2014-05-02'))",
             R"(UPDATE firm."KSIEGVAT" SET "Debt"=1 WHERE "@I"=900 AND ?1>0)",
             R"(UPDATE firm."KSIEGVAT" SET "Netto"=-40 WHERE "@I"=900 AND ?1>0)",
             R"(UPDATE firm."KSIEGA" SET "Rodzaj"=2 WHERE "@I"=?1)",
             R"(UPDATE firm."KSIEGA" SET "Data wpisu"='2014-06-30' WHERE "@I"=?1)",
             R"(UPDATE firm."KSIEGPOZ" SET "Kolumna"=8 WHERE "@IKsiega"=?1)",
             R"(UPDATE firm."KSIEGPOZ" SET "Netto"=7 WHERE "@IKsiega"=?1)",
             R"(UPDATE firm."KSIEGPOZ" SET "@IKontrakt"=3 WHERE "@IKsiega"=?1)",
             R"(UPDATE firm."KSIEGA" SET "@IZdarzenie1"=4 WHERE "@I"=?1)",
             R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto") VALUES(900,?1,7,11))",
             R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto","@IKontrakt") VALUES(901,?1,7,2.5,3))",
             R"(UPDATE firm."KSIEGPOZ" SET "Kolumna"=NULL WHERE "@I"=901 AND ?1>0)",
             R"(DELETE FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Kolumna"=8)",
             R"(UPDATE firm."KSIEGA" SET "Paragon_fiskalny"=1 WHERE "@I"=?1)",
             R"(UPDATE firm."KSIEGA" SET "Paragon_fiskalny"=NULL WHERE "@I"=?1)",
             R"(DELETE FROM firm."KSIEGVAT" WHERE "@I"=900 AND ?1>0)",
             R"(DELETE FROM firm."KSIEGA" WHERE "@I"=?1)",
         }) {
        // A statement that hits no row would prove nothing about the sums.
        ASSERT_GT(storeUncounted(change, {sale}), 0) << change;
        expectRight(change);
    }
    add(Sale, QDate(2014, 2, 11), 300);
    expectRight("a new entry");
}

/// While the user is idle, a day at a time. An entry that comes in between counts as well.
TEST_F(MonthSumsTest, AreReadAhead)
{
    // Gives the reading a second year, 2013, to go through.
    add(Sale, QDate(2013, 12, 30), 50);
    const auto readAll = [] {
        int pieces = 0;
        // The deadline has passed already, so each call does its smallest piece and tells whether
        // more is left. The limit of 5000 ends the loop if that never stops.
        while (readBooksAhead(QDeadlineTimer(0)) && pieces < 5000)
            ++pieces;
        return pieces;
    };
    ASSERT_TRUE(readBooksAhead(QDeadlineTimer(0))); // makes the tables
    // At a day each, 45 pieces are the 31 days of January and 14 of February.
    for (int piece = 0; piece < 45; ++piece) // into February
        ASSERT_TRUE(readBooksAhead(QDeadlineTimer(0)));
    // February is only half read, so January alone is kept.
    EXPECT_EQ(stored("SELECT month FROM firm.lidvar_registers"), "2014-01");
    // Both changes fall on days of February that are read already, the 11th and the 10th. Going on
    // from the 14th with what was added up so far would give wrong sums.
    add(Sale, QDate(2014, 2, 11), 300);
    storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Vat"=99 WHERE "@IKsiega"=?1)", {sale});
    EXPECT_GT(readAll(), 365);
    // Twelve months of 2013 and twelve of 2014 in either table.
    const std::string kept = "24 24";
    const auto counts = [] {
        return stored("SELECT (SELECT count(*) FROM firm.lidvar_registers),(SELECT count(*) FROM firm.lidvar_columns)");
    };
    EXPECT_EQ(counts(), kept);
    EXPECT_EQ(registers(), registersInTables());
    EXPECT_EQ(columns(), columnsInTables());

    add(Purchase, QDate(2014, 3, 6), 70);
    // The entry drops March alone, from both tables: 24 - 1 = 23.
    EXPECT_EQ(counts(), "23 23");
    EXPECT_LT(readAll(), 200) << "the other months stay";
    EXPECT_EQ(counts(), kept);
    EXPECT_EQ(registers(), registersInTables());
}

/// Whoever writes into the file drops them: here without the program's counts of changes.
TEST_F(MonthSumsTest, FollowAnotherProgram)
{
    expectRight("the first time");
    // A connection of its own to the same file, so that only what is stored in the file itself can
    // drop the sums.
    FileConnection other(databaseFile(database().firmFolder()));
    other.exec(R"(UPDATE "KSIEGVAT" SET "Vat"=99 WHERE "Data Vat" LIKE '2014-02%')");
    // Changes the positions of February and March, so two months of columns go and 10 stay. The
    // VAT above changed in February alone, which leaves 11 months of registers.
    other.exec(R"(UPDATE "KSIEGPOZ" SET "Netto"=7)");
    EXPECT_EQ(stored("SELECT count(*) FROM firm.lidvar_registers"), "11");
    EXPECT_EQ(stored("SELECT count(*) FROM firm.lidvar_columns"), "10");
}

/// An archive brings the sums of its own day, or none.
TEST_F(MonthSumsTest, AreThoseOfARestoredCopy)
{
    expectRight("the first time");
    const QTemporaryDir copies;
    const QString copy = copies.filePath("DANE.1.db"), folder = database().firmFolder();
    // The copy is made while the sums of two entries are kept in the file. The third entry then
    // changes February in the books only.
    copyTablesTo(database(), folder, copy);
    add(Sale, QDate(2014, 2, 11), 300);
    expectRight("a new entry");
    // The tables are closed before others take their place in the file.
    DataModules::closeAllTables();
    takeTablesFrom(database(), folder, copy);
    expectRight("restored");
    // The sums must also go on following changes after the tables were replaced.
    storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Vat"=98 WHERE "@IKsiega"=?1)", {sale});
    expectRight("changed after it");
}

/// A newer program adds a column. A rebuilt file has lost its triggers, and the sums that it keeps are old.
TEST_F(MonthSumsTest, OutliveAnotherShapeOfTheFile)
{
    const QString folder = database().firmFolder();
    expectRight("the first time");
    // Raised before each use, to 98, 99 and 100, so that sums kept from an earlier round can't be
    // right by chance.
    int vat = 97;
    const std::pair<const char *, std::function<void()>> shapes[] = {
        {"upgraded",
         [&] {
             addColumn(database(), folder, "KSIEGVAT", {"Nowa", FieldType::Integer});
         }},
        {"rebuilt", [&] { rebuildTable(database(), folder, "KSIEGVAT"); }},
        {"of an earlier program",
         [] {
             // Puts a trigger with another name in place of the program's own. It still drops the
             // registers, but all of them and only when a row is added.
             database().exec(R"(DROP TRIGGER firm."lidvar_registers.row added")");
             database().exec(R"(CREATE TRIGGER firm."lidvar_registers.new row" AFTER INSERT ON "KSIEGVAT"
                                BEGIN DELETE FROM lidvar_registers; END)");
         }},
    };
    for (const auto &[what, change] : shapes) {
        DataModules::closeAllTables();
        change();
        // Writes straight after the file has changed its shape, before any sums are read, when old
        // ones could still be taken for right.
        storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Vat"=?1)", {++vat});
        expectRight(what);
        add(Sale, QDate(2014, 2, 11), 300);
        expectRight("a new entry");
    }
    // The foreign trigger must be gone, and not just have the right ones beside it.
    EXPECT_EQ(stored("SELECT count(*) FROM firm.sqlite_schema WHERE name='lidvar_registers.new row'"), "0");
}
