// Large books keep what a month adds up to. Whatever changes, and whoever writes it, the sums are those of the tables.

#include "engine/restructure.h"
#include "ledger/daysums.h"
#include "ledger/registerrows.h"
#include "support/booksfixture.h"

using enum EntryKind;

namespace {

struct MonthSumsTest : BooksTest {
    MonthSumsTest()
    {
        storeUncounted(R"(INSERT INTO firm."KSIEGA"("@I") VALUES(20001))"); // as if there had been so many
        sale = add(Sale, QDate(2014, 2, 10), 1000);
        add(Purchase, QDate(2014, 3, 5), 200);
    }

    /// Month, kind of entry, net, VAT.
    static std::string registers()
    {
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
        return stored(R"(SELECT k."Data wpisu",p."Kolumna",printf('%.2f',sum(p."Netto"))
                         FROM firm."KSIEGPOZ" p JOIN firm."KSIEGA" k ON k."@I"=p."@IKsiega"
                         WHERE k."Data wpisu" LIKE '2014%' GROUP BY 1,2)");
    }
    static void expectRight(const char *after)
    {
        EXPECT_EQ(registers(), registersInTables()) << after;
        EXPECT_EQ(columns(), columnsInTables()) << after;
        for (const char *table : {"registers", "debts", "columns"})
            EXPECT_EQ(stored(QString("SELECT count(*) FROM firm.lidvar_%1").arg(table)), "12") << table << after;
    }

    int sale = 0;
};

} // namespace

TEST_F(MonthSumsTest, FollowWhatChanges)
{
    if (areTestsOnServer())
        GTEST_SKIP() << "a server keeps none";
    expectRight("the first time");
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
             R"(INSERT INTO firm."KSIEGPOZ"("@I","@IKsiega","Kolumna","Netto") VALUES(900,?1,7,11))",
             R"(DELETE FROM firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Kolumna"=8)",
             R"(UPDATE firm."KSIEGA" SET "Paragon_fiskalny"=1 WHERE "@I"=?1)",
             R"(UPDATE firm."KSIEGA" SET "Paragon_fiskalny"=NULL WHERE "@I"=?1)",
             R"(DELETE FROM firm."KSIEGVAT" WHERE "@I"=900 AND ?1>0)",
             R"(DELETE FROM firm."KSIEGA" WHERE "@I"=?1)",
         }) {
        ASSERT_GT(storeUncounted(change, {sale}), 0) << change;
        expectRight(change);
    }
    add(Sale, QDate(2014, 2, 11), 300);
    expectRight("a new entry");
}

/// Its triggers went, and the sums that it keeps are old.
TEST_F(MonthSumsTest, AreReckonedAnewInAFileThatWasRebuilt)
{
    if (areTestsOnServer())
        GTEST_SKIP() << "a server keeps none";
    expectRight("the first time");
    DataModules::closeAllTables();
    rebuildTable(database(), database().firmFolder(), "KSIEGVAT");
    storeUncounted(R"(UPDATE firm."KSIEGVAT" SET "Vat"=99)");
    expectRight("rebuilt");
    add(Sale, QDate(2014, 2, 11), 300);
    expectRight("a new entry");
}
