#include "engine/restructure.h"

#include "engine/database_p.h"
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

} // namespace
