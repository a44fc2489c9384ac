// What declarations and summaries ask of the books. Whatever changes, the sums are those of the tables.

#include "entries/columnsums.h"
#include "entries/vatregister.h"
#include "support/booksfixture.h"

using enum EntryKind;

namespace {

// Each pair of helpers writes the same sums as text, once through the functions under test and
// once by plain SQL on the tables. The texts are compared whole, so fields, their order,
// separators and two decimals must agree on both sides.
struct BookSumsTest : BooksTest {
    BookSumsTest()
    {
        sale = add(Sale, QDate(2014, 2, 10), 1000);
        add(Purchase, QDate(2014, 3, 5), 200);
    }

    /// Month, kind of entry, net, VAT.
    static std::string registers()
    {
        // Rows of one month and kind are added together here, and the map's order by month, then
        // kind, has to match the query's grouping by 1,2.
        std::map<std::pair<int, int>, VatAmounts> sums;
        const YearRegisters months = registersOfYear(2014);
        // The array counts months from 0, the query from 1: index 1 is February.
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
        // Entries marked as fiscal receipts stay out of the registers, and a NULL mark counts as
        // 0. The month is cut from the VAT date, which may differ from the month of the entry
        // itself.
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
        // Positions without a column are left out here, while the query by groups keeps them under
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
            // A missing column becomes -1, as the coalesce in the query does. Rows that share a
            // group and column are added up, both their entries and their net.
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
        // The key is an SQL expression put in place of %1; the '%.2f' survives arg() because no
        // digit follows its percent sign. An entry with two positions in one group and column
        // counts once, and a missing contract or event is group 0.
        return stored(QString(R"(SELECT coalesce(%1,0),coalesce(p."Kolumna",-1),count(DISTINCT k."@I"),
                                        printf('%.2f',coalesce(sum(p."Netto"),0))
                                 FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
                                 WHERE k."Data wpisu" BETWEEN '2014-01-01' AND '2014-12-31' GROUP BY 1,2)")
                          .arg(key));
    }
    // Has to run after each change, so that a sum gone stale is reported with the statement that
    // caused it.
    static void expectRight(const char *after)
    {
        EXPECT_EQ(registers(), registersInTables()) << after;
        EXPECT_EQ(columns(), columnsInTables()) << after;
        // The contract belongs to a position, so one entry can be spread over several contracts;
        // the event belongs to the entry and covers all its positions.
        EXPECT_EQ(groups(ColumnsBy::Contract), groupsInTables(R"(p."@IKontrakt")")) << after;
        EXPECT_EQ(groups(ColumnsBy::Event), groupsInTables(R"(k."@IZdarzenie1")")) << after;
    }

    // The "@I" of the February sale, bound as ?1 in each change.
    int sale = 0;
};

} // namespace

TEST_F(BookSumsTest, FollowWhatChanges)
{
    if (areTestsOnServer())
        GTEST_SKIP() << "a server has no printf";
    expectRight("the first time");
    // The changes pile up, so their order matters: row 900 of the VAT table is inserted, altered
    // and later deleted, and by then counts in May with -40.00 and -11.50. Position 901 loses its
    // column, so it leaves the day sums but moves to -1 in the groups. Statements that aim at a
    // fixed row add ?1>0 so that the one bound value still has a place.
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
        // A statement that touched no row would prove nothing, and later ones build on it, hence
        // the assertion that stops the test.
        ASSERT_GT(storeUncounted(change, {sale}), 0) << change;
        expectRight(change);
    }
    // The sale is gone by now; an entry added afterwards must still reach the sums.
    add(Sale, QDate(2014, 2, 11), 300);
    expectRight("a new entry");
}
