#include "engine/restructure.h"

#include "engine/database_p.h"
#include "engine/formertables.h"
#include "support/database.h"
#include <gtest/gtest.h>

namespace {

class RestructureTest : public testing::Test {
protected:
    QString text(const QString &sql) { return db->value(sql).toString(); }
    void reopenAsOlder() ///< as a program whose tables have grown since
    {
        db->d().bySchema("firm").stored->setVersion({1});
        db.reopen();
    }

    TestDatabase db;
    const QString folder = db.firmFolder();
};

TEST_F(RestructureTest, CarriesRowsIntoTheDeclaredTable)
{
    db->exec("ALTER TABLE firm.KSIEGA DROP COLUMN Kurs");
    db->exec("ALTER TABLE firm.KSIEGA ADD COLUMN Stara TEXT");
    db->exec("INSERT INTO firm.KSIEGA(\"@I\",\"Nr dowodu\",Stara) VALUES(2,'a','x'),(5,'b','y'),(9,'c',NULL)");
    const UsesCountedByHand uncounted(db);
    db->exec("DELETE FROM firm.KSIEGA WHERE \"@I\"=9");

    FieldRules rules;
    rules.convert = [](Table &row, const Table &old, Field &field, const Field &oldField) {
        if (field.name() == "Nr dowodu")
            field = oldField.asString() + old["Stara"].asString();
        else if (oldField.name() == "Lp" && row["Nr dowodu"].asString() == "by")
            throw Error("nie da się");
    };
    rules.fill = [](Table &, const Table &, Field &field) {
        field = 3.5_zl;
        return field.name() == "Kurs";
    };
    EXPECT_THROW(rebuildTable(db, folder, "KSIEGA", rules), Error);
    EXPECT_EQ(text("SELECT group_concat(Stara) FROM firm.KSIEGA"), "x,y") << "nothing changed";

    rules.convert = [convert = rules.convert](Table &row, const Table &old, Field &field, const Field &oldField) {
        if (oldField.name() != "Lp")
            convert(row, old, field, oldField);
    };
    int steps = 0;
    rebuildTable(db, folder, "KSIEGA", rules, [&](int row) { steps = row; });
    EXPECT_EQ(steps, 2);
    EXPECT_EQ(text("SELECT group_concat(\"@I\"||\"Nr dowodu\"||Kurs) FROM firm.KSIEGA"), "2ax3.5,5by3.5");
    EXPECT_EQ(db->nextKey(folder, "KSIEGA"), 10) << "9 was taken once";
    EXPECT_EQ(text("SELECT count(*) FROM firm.sqlite_schema WHERE tbl_name='KSIEGA~'"), "0");
    EXPECT_EQ(text("SELECT count(*) FROM firm.sqlite_schema WHERE name='KSIEGA.Data wpisu'"), "1");
}

TEST_F(RestructureTest, AnOlderDatabaseGetsNewColumnsWhenItIsOpened)
{
    db->exec("INSERT INTO firm.KSIEGA(\"@I\",\"Nr dowodu\") VALUES(7,'a')");
    db->exec("ALTER TABLE firm.KSIEGA DROP COLUMN NBP");
    reopenAsOlder();
    Table entries(db, "KSIEGA");
    entries.open();
    EXPECT_EQ(entries["Nr dowodu"].asString(), "a");
    EXPECT_TRUE(entries["NBP"].isNull());
}

/// They showed some numbers and highlights that their tables didn't hold yet.
TEST_F(RestructureTest, WritesWhatOlderVersionsOnlyNoted)
{
    for (const auto &[name, sql] : formerTables())
        db->exec(sql.arg("firm"));
    db->exec(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Lp","@P","@PS") VALUES
                (29,'2014-01-05',1,NULL,NULL),(30,'2014-01-06',2,5,'101'),(31,'2014-02-01',3,5,'101'),
                (32,'2014-02-01',NULL,NULL,NULL),(33,'2014-03-01',4,NULL,NULL),(34,'2015-01-01',1,NULL,NULL))");
    db->exec(R"(INSERT INTO firm."KSIEGLP"("@I","Od","Wiecej") VALUES(1,'2014-02-01',2),(2,'2014-03-01',1),
                (3,'2015-01-01',-3))");
    db->exec("INSERT INTO firm.lidvar_marks VALUES('KSIEGA',3,1,3,2),('KSIEGA',32,1,1,1),('KSIEGA',1,0,536870912,0),"
             "('NIE MA',1,0,1,1)"); // keys 30 and 31; 30; 29
    reopenAsOlder();
    const auto lines = [&](const QString &sql) {
        QStringList all;
        for (const QVariantList &row : db->select(sql))
            all << row[0].toString() + ' ' + row[1].toString() + ' ' + row[2].toString();
        return all.join(", ");
    };
    EXPECT_EQ(lines(R"(SELECT "@I","Lp",'' FROM firm."KSIEGA" ORDER BY 1)"), "29 1 , 30 2 , 31 5 , 32  , 33 7 , 34 1 ");
    EXPECT_EQ(lines(R"(SELECT "@I","@P","@PS" FROM firm."KSIEGA" WHERE "@I"<32 ORDER BY 1)"),
              "29 0 000000000000000000000000000000000, 30 -2147483647 100000000000000000000000000000010, "
              "31 5 101000000000000000000000000000000");
    for (const auto &[name, sql] : formerTables())
        EXPECT_THROW(db->value("SELECT 1 FROM firm." + quotedName(name)), Error) << name;
}

/// Early versions numbered the days that a killed program had noted when the books were opened again.
TEST_F(RestructureTest, NumbersDaysThatOlderVersionsOnlyNoted)
{
    for (const bool monthly : {false, true}) {
        db->exec(formerTables().at("lidvar_renumber").arg("firm"));
        {
            const UsesCountedByHand uncounted(db);
            db->exec(R"(DELETE FROM firm."KSIEGA")");
        }
        db->exec(QString(R"(INSERT INTO firm."KSIEGA"("@I","Data wpisu","Lp") VALUES(1,'2013-12-05',8),
                (2,'2014-01-05',3),(3,'2014-01-06',4),(4,'2014-02-01',%1),(5,'2014-02-02',NULL),(6,'2014-02-03',%1),
                (7,'2014-02-04',%2),(8,'2015-01-01',7))")
                     .arg(monthly ? 1 : 5)
                     .arg(monthly ? 2 : 6));
        db->exec("INSERT INTO firm.lidvar_renumber VALUES('2014-02-02','2014-12-31')");
        reopenAsOlder();
        EXPECT_EQ(text(R"(SELECT sum("Lp"*"@I"*"@I") FROM firm."KSIEGA" WHERE "@I" IN (4,6,7))"),
                  QString::number(monthly ? 16 + 2 * 36 + 3 * 49 : 5 * 16 + 6 * 36 + 7 * 49));
        EXPECT_EQ(text(R"(SELECT sum("Lp") FROM firm."KSIEGA" WHERE "@I" IN (1,2,3,8))"), "22") << "others stay";
    }
}

/// By a program with as many tables and columns.
TEST_F(RestructureTest, MakesIndexesAnewThatWereDeclaredOtherwise)
{
    const QString sql = "SELECT sql FROM firm.sqlite_schema WHERE name='KSIEGA.@IFWew'";
    const QString declared = text(sql);
    db->exec("DROP INDEX firm.\"KSIEGA.@IFWew\"");
    db->exec("CREATE INDEX firm.\"KSIEGA.@IFWew\" ON KSIEGA(\"@IFWew\")");
    const auto stored = db->d().bySchema("firm").stored.get();
    stored->setVersion({stored->version().size, 1});
    db.reopen();
    EXPECT_EQ(text(sql), declared);
}

TEST_F(RestructureTest, ForgetsWhatEarlierVersionsKeptBesideTheTables)
{
    db->exec("CREATE TABLE firm.lidvar_registers(month TEXT PRIMARY KEY, sums TEXT)");
    db->exec(R"(CREATE TRIGGER firm."lidvar_registers.row added" AFTER INSERT ON "KSIEGVAT"
                BEGIN DELETE FROM lidvar_registers; END)");
    reopenAsOlder();
    EXPECT_EQ(text("SELECT count(*) FROM firm.sqlite_schema WHERE name LIKE 'lidvar_registers%'"), "0");
    db->exec(R"(INSERT INTO firm."KSIEGVAT"("@I") VALUES(1))");
}

} // namespace
