/*
 * Prints statements over small tables and compares the text of their pages, in which "|" ends each
 * cell. The contractor tests change one shared definition and print it again, so settings made
 * earlier in a test stay in force. The ledger tests print each statement twice, once with the
 * database adding up and once with a function choosing the rows, and expect the same pages.
 */
#include "reports/statementpages.h"

#include "core/qztable.h"
#include "reports/printed.h"
#include "support/open_database.h"
#include "support/server.h"
#include "support/statements.h"
#include "support/uncounted.h"
#include <gtest/gtest.h>

namespace {

class StatementPages : public testing::Test {
protected:
    StatementPages()
    {
        // The values sort differently as text and as what they are: 100, 14, 7 against 7, 14, 100,
        // and dates written day first against dates in time. The third row has nulls for the
        // amount and the flag.
        database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","LimitKredytu","UE","@F7DataCzas")
                           VALUES(1,'Żuk <i> syn',7,1000.1,1,'2024-02-01 10:00:00'),
                                 (2,'Łoś',14,0.2,1,'2023-12-31 10:00:00'),
                                 (3,'Mak',100,NULL,NULL,'2024-01-15 10:00:00'))");
        contractors.EnsureOpen();
    }
    // Needs at least one row to print, since a statement without rows gives a null printout, which
    // is dereferenced here.
    QStringList print() { return printedPages(*printStatement(statement, {contractors})); }

    OpenDatabase open;
    QzTable contractors{"KONTRAH"};
    StatementDefinition statement{.name = "Limity", .columns = {{"Lp."}, {"Skrót nazwy", "Kto"}, {"Limit kredytu"}}};
};

} // namespace

TEST_F(StatementPages, ShowGroupsWithTheirSums)
{
    database().exec(
        R"(INSERT INTO bin."FIRM"("@I","Nazwa","Ulica","Nr domu_7","NIP") VALUES(1,'A & B','Długa','5','12'))");
    // True turns the order round, so Tak comes before Nie. The null flag of the third contractor
    // falls under Nie.
    statement.groups = {{"UE", true}};
    statement.order = {{"Skrót nazwy"}};
    statement.firmData = true;
    statement.footer = "<B>Podpis";
    // Row numbers run on through the groups. An empty amount leaves its cell empty, yet the sum of
    // its group is 0,00. The name serves as the title while there is no header, and markup typed
    // in names or the footer is printed as text.
    EXPECT_EQ(print(),
              QStringList("A & B\nDługa 5\nNIP: 12\nLimity\n"
                          "Lp.|Kto|Limit kredytu|\n"
                          "UE: Tak|\n1|Łoś|0,20|\n2|Żuk <i> syn|1 000,10|\nRazem - UE: Tak (poz.: 2)|1 000,30|\n"
                          "UE: Nie|\n3|Mak||\nRazem - UE: Nie (poz.: 1)|0,00|\n"
                          "OGÓŁEM (poz.: 3)|1 000,30|\n<B>Podpis"));
    statement.pageForGroup = true;
    statement.firmData = false;
    statement.header = "Rok 2024";
    // value() gives an empty text if there is no second page, so the test fails instead of reading
    // past the end.
    EXPECT_TRUE(print().value(1).startsWith("Rok 2024\nLp.|Kto|Limit kredytu|\nUE: Nie|\n3|Mak"));
}

TEST_F(StatementPages, OrderNumbersAndDatesByValueAndAddWhatIsTicked)
{
    // The ticks decide, not the kind of field: days are added up to 7+14+100=121 and the amount is
    // not. As the first column has a sum of its own, the label takes a line for itself.
    statement.columns = {{.label = "Termin (dni)", .summed = true}, {.label = "Limit kredytu", .summed = false}};
    statement.order = {{"Termin (dni)", true}};
    EXPECT_EQ(print(),
              QStringList("Limity\nTermin (dni)|Limit kredytu|\n100||\n14|0,20|\n7|1 000,10|\n"
                          "OGÓŁEM (poz.: 3)|\n121||"));
    statement.columns = {{"Skrót nazwy"}};
    // A statement may be ordered by a field that isn't among its columns.
    statement.order = {{contractors["@F7DataCzas"].label()}};
    statement.total = false;
    EXPECT_EQ(print(), QStringList("Limity\nSkrót nazwy|\nŁoś|\nMak|\nŻuk <i> syn|"));
}

TEST_F(StatementPages, OrderNumberedCodesByTheirNumbers)
{
    Field &code = contractors["Termin"];
    code.codedValues = {"handel"};
    // Stored 7, 14 and 100 show as 10, 7 and S. The expected order 7, 10, S follows the number in
    // the shown text, neither the stored value nor the letters, which would put 10 before 7.
    code.onGetText = [](const Field &field, bool) {
        return QHash<int, QString>{{7, "10"}, {14, "7"}, {100, "S"}}[field.asInteger()];
    };
    statement.columns = {{"Termin"}}; // as it was called before it had a label
    // The column and the merging name one field by its old name and by its label; both must find
    // it.
    statement.merged = {"Termin (dni)"};
    EXPECT_EQ(print(), QStringList("Limity\nTermin|\n7|\n10|\nS|\nOGÓŁEM (poz.: 3)|"));
}

TEST_F(StatementPages, TellNothingOfHiddenFields)
{
    contractors["Termin"].displayFormat = "?";
    contractors["Osoba"].visible = false;
    // A field with "?" as its format, an invisible one and an unknown one are refused alike, by
    // label or by old name. Each is tried as column, group, order and merging, beside a column
    // that is allowed, so only the tried label can be the cause.
    for (const char *label : {"Termin (dni)", "Termin", "Osoba", "Nie ma takiego"}) {
        const QList<StatementColumn> name{{"Skrót nazwy"}};
        for (const StatementDefinition &one : QList<StatementDefinition>{{.columns = {{label}}},
                                                                         {.columns = name, .groups = {{label}}},
                                                                         {.columns = name, .order = {{label}}},
                                                                         {.columns = name, .merged = {label}}})
            EXPECT_THROW(printStatement(one, {contractors}), Error) << label;
    }
}

TEST_F(StatementPages, TellFieldsOfOneLabelApart)
{
    contractors["Termin"].displayLabel = "Skrót nazwy";
    // The number in brackets picks the second field that bears this label.
    statement.columns = {{"Skrót nazwy (2)"}};
    EXPECT_TRUE(print()[0].contains("\n7|\n14|\n100|"));
}

TEST_F(StatementPages, GoOnInAnotherFileButNotWithASum)
{
    // Adds 997 rows of 0.01, which with the first 1 000,30 make 1 010,27. Key, name and row number
    // are the same for these rows.
    database().exec(R"(WITH RECURSIVE n(i) AS (SELECT 4 UNION ALL SELECT i+1 FROM n WHERE i<1000)
                       INSERT INTO firm."KONTRAH"("@I","Skrot","LimitKredytu") SELECT i, i, 0.01 FROM n)");
    contractors.refresh();
    const QStringList pages = print();
    ASSERT_EQ(pages.size(), 2);
    // Takes the number of the last row on the first page. Had that page ended with a sum, toInt()
    // would give 0 and the check for more than 500 would fail. The second page repeats the
    // headings but not the title.
    const int next = pages[0].section(u'\n', -1).section(u'|', 0, 0).toInt() + 1;
    EXPECT_GT(next, 500);
    EXPECT_TRUE(pages[1].startsWith(QString("Lp.|Kto|Limit kredytu|\n%1|%1|0,01|").arg(next)));
    EXPECT_TRUE(pages[1].endsWith("OGÓŁEM (poz.: 1000)|1 010,27|"));
}

namespace {

class LargeStatement : public testing::Test {
protected:
    LargeStatement();

    OpenDatabase open;
    QzTable entries{"KSIEGA"};
};

LargeStatement::LargeStatement()
{
    database().exec(
        R"(INSERT INTO firm."KONTRAH"("@I","Skrot") VALUES(1,'żuk'),(2,'Łoś'),(3,'Żuk'),(4,'Mak'),(5,NULL))");
    // The columns repeat with different periods, so their values meet in many combinations, nulls
    // included. Row 1 gets F2920, contractor 1, kind 2, 2024-02-15 and 0.125. Contractor keys 0
    // and 6 have no row, and two names differ only in the case of a letter.
    storeUncounted(
        R"(INSERT INTO firm."KSIEGA"("@I","Nr dowodu","@IKontrah","Rodzaj","Data wpisu","Kwota brutto","Korekta",
                                                  "Przychod")
        WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<5000)
        SELECT i, CASE WHEN i%97=0 THEN NULL ELSE substr('fFśSŚz',i%6+1,1)||(i*7919%4999) END, i%7, i*i%5+1,
               CASE WHEN i%11<>0 THEN '2024-0'||(i%9+1)||'-15' END, i%1000/8.0, CASE WHEN i%3=0 THEN 1 ELSE 0 END,
               CASE WHEN i%1000<>0 THEN i%2 END FROM n)");
    entries.EnsureOpen();
    // A condition on the table itself, which the summing query has to keep as well as the reading
    // of rows.
    entries.setSqlLayer("period", R"("@I"<>?)", {17});
}

} // namespace

/// One question tells the sums, and nothing is different from when all rows are read.
TEST_F(LargeStatement, AddsUpRowsThatBecomeOne)
{
    const QList<StatementColumn> columns{{"Lp."}, {"Kontrahent"}, {"Kwota ogółem"}, {"Korekta"}, {"Przychód"}};
    const Field &amount = entries["Kwota brutto"], &revenue = entries["Przychod"];
    // Says in code what the SQL condition of the last case says; the two must be changed together.
    // The fields are references, so each call sees the current row.
    const auto isLarge = [&] { return amount.asCurrency() > 100_zl && revenue.asCurrency().isZero(); };
    const struct {
        const char *what;
        StatementDefinition statement;
        Condition among = {};
        std::function<bool()> wanted = [] { return true; };
    } cases[] = {
        {"two writings of a name", {.columns = columns, .merged = {"Kontrahent"}}},
        {"in groups, by their sums",
         {.columns = columns,
          .groups = {{"Rodzaj wpisu", true}},
          .order = {{"Kwota ogółem", true}},
          .merged = {"Rodzaj wpisu", "Data wpisu"}}},
        {"an amount that isn't added up",
         {.columns = {{"Data wpisu"}, {.label = "Przychód", .summed = false}}, .merged = {"Data wpisu"}}},
        {"some of them",
         {.columns = columns, .merged = {"Kontrahent"}},
         {R"("Kwota brutto">? AND coalesce("Przychod",0)=0)", {100}},
         isLarge},
    };
    for (const auto &[what, statement, among, wanted] : cases) {
        SCOPED_TRACE(what);
        const StatementsRun run(database());
        const QStringList pages = printedPages(*printStatement(statement, {entries, among}));
        // On a server the count of statements isn't checked, only the pages.
        EXPECT_TRUE(areTestsOnServer() || run.texts.filter("GROUP BY").size() == 1) << "the database adds up";
        EXPECT_EQ(pages, printedPages(*printStatement(statement, {entries, {}, wanted})));
        // Two empty printouts would be equal too, so some rows are asked for.
        EXPECT_GT(pages[0].count(u'\n'), 3);
    }
}

TEST_F(StatementPages, AreSetAsDefinedWhateverWasPrintedBefore)
{
    SavePrintSettings(760, {.leftMargin = 25, .landscape = false, .fontName = "Courier", .fontSize = 14});
    statement.landscape = true;
    // The left margin comes from the saved settings; direction, font and size do not.
    EXPECT_EQ(printStatement(statement, {contractors})->settings,
              PageSettings({.leftMargin = 25, .landscape = true, .fontSize = 8}));
    EXPECT_FALSE(printStatement(statement, {contractors, {}, [] { return false; }}));
}
