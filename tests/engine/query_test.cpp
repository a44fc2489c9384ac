/*
 * Runs Query on a small database, both in its default dialect and in the one users write, and
 * checks rows, names, types and errors. The tests set the SQL and its parameters first, open the
 * query and read the fields of the current row; several then change the table or a parameter and
 * refresh to see what moves. Cases that need just the first column go through ask, which makes one
 * string of it. The expectations rest on the three KSIEGA rows of the fixture, so a change there
 * touches many of them.
 */
#include "engine/query.h"
#include "engine/table.h"
#include "support/database.h"
#include <gmock/gmock.h>

namespace {

class QueryTest : public testing::Test {
protected:
    QueryTest()
    {
        db->exec("INSERT INTO bin.\"BANK\"(\"@I\",\"Nazwa\") VALUES(1,'PKO BP'),(2,'mBank')");
        db->exec("INSERT INTO bin.\"BANKACC\"(\"@I\",\"@IBank\") VALUES(1,1),(2,2),(3,1)");
        // The rows differ where the cases look: row 3 has no Nr dowodu, @IKontrah is 0 in row 1
        // but null in row 3, and row 2 has letters beyond ASCII for the tests of case.
        db->exec("INSERT INTO firm.\"KSIEGA\"(\"@I\",\"Nr dowodu\",\"Data "
                 "wpisu\",\"Przychod\",\"@IKontrah\",\"Korekta\") VALUES"
                 "(1,'FV "
                 "1','2024-01-31',100.10,0,1),(2,'Łódź','2024-03-01',200.20,5,0),(3,NULL,'2023-03-15',0.3,NULL,NULL)");
    }
    /// The first column of what users' SQL gives, joined by blanks.
    QString ask(const QString &sql, const QString &folder = {})
    {
        // No rows and one empty value both come out as an empty string. Among several rows an
        // empty value still leaves its blank, as at the end of "1 " and "PKO BP mBank ".
        Query query(db, Query::Dialect::User);
        query.databaseName = folder;
        query.sql = QStringList{sql};
        query.open();
        QStringList values;
        for (; !query.eof(); query.next())
            values.append(query.fields().front()->asString());
        return values.join(u' ');
    }

    TestDatabase db;
    // It is built from db, so it has to be declared after it.
    UsesCountedByHand uncounted{db};
};

TEST_F(QueryTest, ReadsTheUsersDialect)
{
    const QString bin = db->installationFolder();
    // Single quotes hold column names here, while double quotes hold values, or names when they
    // stand for a table or follow a dot. Dates are written day first: "01.02.2024" is 1 February,
    // so row 2 of 1 March is later and rows 1 and 3 are earlier, which comparing the bare texts
    // would not give. 100,1 is one number with a decimal comma, and comparing with "" finds the
    // null of row 3.
    const std::pair<QString, const char *> cases[] = {
        {"SELECT A.'@I' FROM KSIEGA.DB A", "1 2 3"},
        {"--all\n/* but */ SELECT/**/A.'@I' -- FROM\n FROM KSIEGA.DB A /* WHERE", "1 2 3"},
        {"select a.\"@i\" from \"ksiega.db\" a where UPPER(a.'nr DOWODU') LIKE \"%ŁÓDŹ%\"", "2"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Nr dowodu' NOT LIKE \"fv%\" AND A.'@I'<3", "1 2"}, // case counts
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Data wpisu'>=\"01.02.2024\"", "2"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE \"01.02.2024\">A.'Data wpisu'", "1 3"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Data wpisu' BETWEEN \"01.01.2023\" AND \"31.01.2024\" AND A.'@I'>1",
         "3"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE (EXTRACT(YEAR FROM A.\"Data wpisu\")=\"2024\")AND(EXTRACT(MONTH FROM "
         "A.\"Data wpisu\")=\"3\")",
         "2"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE (A.\"@IKontrah\"=0)OR(A.\"@IKontrah\" IS NULL)", "1 3"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Korekta'=True", "1"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Nr dowodu'=\"\"", "3"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Przychod'=100,1", "1"},
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Nr dowodu'=\"@I\"", ""}, // a value never becomes a name
        {"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Nr dowodu' IS NOT NULL ORDER BY A.'Nr dowodu' DESC,'@I'", "2 1"},
        {"SELECT A.'@I' FROM KSIEGA.DB A ORDER BY A.'Nr dowodu'=\"FV 1\",'@I' DESC", "3 2 1"},
        {"SELECT A.'@I' FROM KSIEGA.DB A ORDER BY (A.'Nr dowodu' IN (\"x\",\"FV 1\")),'@I' DESC", "3 2 1"},
        {"SELECT KSIEGA.'@I' FROM KSIEGA ORDER BY KSIEGA.'Data wpisu' DESC", "2 1 3"},
        {"SELECT MAX(A.'@I') FROM \"D:\\Lidvar\\DANE.1\\KSIEGA.DB\" A;", "3"},
        {"SELECT SUM(A.'Przychod') As Suma FROM KSIEGA.DB A GROUP BY A.'Korekta' HAVING COUNT(*)>0 ORDER BY Suma DESC",
         "200,2 100,1 0,3"},
        {"SELECT DISTINCT SUBSTRING(A.'Nr dowodu' FROM 1 FOR 2) FROM KSIEGA.DB A WHERE A.'@I' IN (1,2) ORDER BY 1",
         "FV Łó"},
        {"SELECT CAST(A.'@I' AS CHAR(10)) As X FROM KSIEGA.DB A WHERE A.'@I'=1 UNION ALL SELECT CAST(\"\" AS INTEGER) "
         "As X FROM BANK.DB B WHERE B.'@I'=1",
         "1 "},
        {"SELECT B.'Nazwa' FROM KSIEGA.DB A LEFT OUTER JOIN \"" + bin
             + "\\BANK.DB\" B ON (B.'@I'=A.'@I') ORDER BY A.'@I'",
         "PKO BP mBank "},
    };
    for (const auto &[sql, expected] : cases)
        EXPECT_EQ(ask(sql), QString::fromUtf8(expected)) << sql.toStdString();
    // With databaseName set to the installation folder, BANKACC.DB is found without a path.
    // Accounts 1 and 3 belong to bank 1, the one whose name begins with PKO.
    EXPECT_EQ(ask("SELECT A.'@I' FROM BANKACC.DB A, \"" + bin
                      + "\\BANK.DB\" B WHERE (A.'@IBank'=B.'@I' AND UPPER(B.'Nazwa') LIKE \"PKO%\")",
                  bin),
              "1 3");
}

TEST_F(QueryTest, RefusesWhatIsNoWholeSelect)
{
    // Besides other kinds of statement, the list has a second statement behind a valid SELECT, a
    // quote left open, an unknown column and CASTs that break off at different places.
    for (const char *bad :
         {"DROP TABLE KSIEGA.DB", "PRAGMA user_version=1", "ATTACH 'x' AS y", "DELETE FROM KSIEGA.DB A",
          "UPDATE KSIEGA.DB A SET A.'@P'=1", "SELECT 1; DELETE FROM KSIEGA.DB A", "SELECT A.'@I FROM X",
          "SELECT A.'Nie ma' FROM KSIEGA.DB A", "SELECT CAST(A.'@I' AS", "SELECT CAST(A.'@I')"})
        EXPECT_THROW(ask(bad), Error) << bad;
    try {
        ask("SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Data wpisu'=\"luty\"");
        // FAIL returns from the test and doesn't throw, so the handler below can't swallow it.
        FAIL();
    } catch (const Error &error) {
        EXPECT_TRUE(error.message.contains("Type mismatch"));
    }
}

TEST_F(QueryTest, KnowsTheTypesOfItsColumns)
{
    Query query(db);
    // The lines must be joined with white space between them: "Liczba" ends one and "FROM" begins
    // the next.
    query.sql = QStringList{
        "SELECT A.\"@I\", A.\"Przychod\" AS Kwota, sum(A.\"Przychod\") Razem, count(*) AS Ile,",
        " max(A.\"Data wpisu\") AS Ostatnia, B.\"@I\", A.\"Przychod\"-1 AS Mniej, 'x' AS Znak, 1.5 AS Liczba",
        "FROM firm.\"KSIEGA\" A LEFT JOIN bin.\"BANK\" B ON B.\"@I\"=:Bank WHERE A.\"@I\"=1",
        "GROUP BY A.\"@I\",A.\"Przychod\",B.\"@I\""};
    // The SQL says :Bank; parameter names are matched without regard to case.
    query.setParameter("bank", 2);
    query.open();
    std::vector<std::pair<QString, FieldType>> types;
    for (const auto &field : query.fields())
        types.emplace_back(field->name(), field->type());
    using enum FieldType;
    EXPECT_THAT(
        types,
        testing::ElementsAre(std::pair("@I", Integer), std::pair("Kwota", Currency), std::pair("Razem", Currency),
                             std::pair("Ile", Integer), std::pair("Ostatnia", Date), std::pair("@I_1", Autoinc),
                             std::pair("Mniej", Currency), std::pair("Znak", Text), std::pair("Liczba", Float)));
    EXPECT_EQ(query["Razem"].asCurrency(), 100.1_zl);
    EXPECT_EQ(query["Ostatnia"].asDate(), QDate(2024, 1, 31));
    EXPECT_THROW(query.edit(), Error);

    Query user(db, Query::Dialect::User);
    user.sql = QStringList{"SELECT MAX(A.'@I'), SUM(A.'Przychod'), COUNT(*) FROM KSIEGA.DB A"};
    user.open();
    // Without an alias, the user dialect names a column after its function and the column inside
    // it.
    EXPECT_EQ(user["MAX OF @I"].asInteger(), 3);
    // 100.10, 200.20 and 0.30 have no exact binary form, so adding them as floating point could
    // miss 300.60 by a trace.
    EXPECT_EQ(user["SUM OF Przychod"].asCurrency(), 300.6_zl) << "to the grosz";
    EXPECT_EQ(user["COUNT(*)"].asInteger(), 3);
}

TEST_F(QueryTest, StaysOnItsRowWhenItIsRefreshed)
{
    Query query(db);
    query.sql = QStringList{"SELECT \"@I\", \"Nr dowodu\" FROM firm.\"KSIEGA\" ORDER BY 1"};
    query.open();
    // "łó" has to match the start of "Łódź", so ignoring case must work for Polish letters too.
    EXPECT_TRUE(query.locateKnown("Nr dowodu", {"łó"}, LocateOption::CaseInsensitive | LocateOption::Partial));
    db->exec("DELETE FROM firm.\"KSIEGA\" WHERE \"@I\"=1");
    query.refresh();
    // Row 2 was second and is now first: the query follows the row and not its number.
    EXPECT_EQ(query.recNo(), 1);
    EXPECT_EQ(query["@I"].asInteger(), 2);
    EXPECT_EQ(query.recordCount(), 2);
}

/// In the order of the SELECT, also where a column comes from another table.
TEST_F(QueryTest, ReadsRowsByTheirKeyWhenTheyAreAskedFor)
{
    // These are 247 rows whose amount falls as the key rises, so sorting by Przychod puts key 250
    // first. Key 100 then stands at 250-100+1=151 and has the amount 1000-100=900.
    for (int key = 4; key <= 250; ++key)
        db->exec("INSERT INTO firm.\"KSIEGA\"(\"@I\",\"Nr dowodu\",\"Przychod\") VALUES(?1,?2,?3)",
                 {key, "FV " + QString::number(key), 1000 - key});
    Query query(db);
    query.sql = QStringList{"SELECT K.\"Nr dowodu\",K.\"Przychod\",K.\"@I\",B.\"Nazwa\" FROM firm.\"KSIEGA\" K",
                            "LEFT JOIN bin.\"BANK\" B ON B.\"@I\"=K.\"@IKontrah\" WHERE K.\"@I\">:From",
                            "ORDER BY K.\"Przychod\",K.\"@I\""};
    // Names the selected column by which single rows are fetched later; it is set before open.
    query.rowKey = "@I";
    query.setParameter("From", 3);
    query.open();
    EXPECT_EQ(query.recordCount(), 247);
    EXPECT_EQ(query["@I"].asInteger(), 250);
    EXPECT_TRUE(query.locateKnown("@I", {100}));
    EXPECT_EQ(query.recNo(), 151);
    EXPECT_EQ(query["Przychod"].asCurrency(), 900_zl);

    // Until the refresh the query goes on with the keys it found when it was opened. Key 5 can
    // therefore still be located, though its text is empty; afterwards 247-2=245 rows are left.
    db->exec("DELETE FROM firm.\"KSIEGA\" WHERE \"@I\" IN (5,250)");
    EXPECT_TRUE(query.locateKnown("@I", {5}));
    EXPECT_EQ(query["Nr dowodu"].asString(), "") << "it wasn't read before it went";
    EXPECT_TRUE(query.locateKnown("Nr dowodu", {"FV 4"}));
    query.refresh();
    EXPECT_EQ(query.recordCount(), 245);
    EXPECT_EQ(query["@I"].asInteger(), 4) << "it stays on its row";
    // A new value takes effect with the refresh, and no key is above 1000.
    query.setParameter("From", 1000);
    query.refresh();
    EXPECT_TRUE(query.isEmpty());
}

TEST_F(QueryTest, RunsAgainWithOtherLinesAndValues)
{
    Query query(db, Query::Dialect::User);
    query.sql = QStringList{"SELECT A.'@I',A.'Przychod'", "FROM KSIEGA.DB A", "WHERE A.'@I'>=:Od"};
    query.setParameter("Od", 2);
    query.open();
    EXPECT_EQ(query.recordCount(), 2);
    // This is the same parameter as Od. Refreshing runs the query with the new value, without
    // closing it.
    query.setParameter("OD", 3);
    query.refresh();
    EXPECT_EQ(query.recordCount(), 1);
    query.close();
    // Only two of the three lines change, and the FROM line between them stays. :Od is no longer
    // in the text, yet the value still set for it doesn't keep the query from opening.
    query.sql[0] = "SELECT A.'Nr dowodu'";
    query.sql[2] = "ORDER BY A.'Przychod' DESC";
    query.open();
    EXPECT_EQ(query["Nr dowodu"].asString(), "Łódź");
    EXPECT_EQ(query.findField("@I"), nullptr);
    // Set while the query is open, the value outlasts both closing and the new SQL. It is compared
    // as a whole with the column and equals none of the numbers there.
    query.setParameter("od", "' OR 1=1 --");
    query.close();
    query.sql = QStringList{"SELECT A.'@I' FROM KSIEGA.DB A WHERE A.'Nr dowodu'=:Od"};
    query.open();
    EXPECT_TRUE(query.isEmpty()) << "a value stays one";
}

} // namespace
