/*
 * Runs SQL as a user would type it and compares the shown values, or the error, with what is
 * expected. Almost everything goes through run(), which opens one shared query, reads it to the
 * end and joins the values; an error is answered with "E " before it. The tests go from what is
 * understood, through what is refused, to limits and to statements saved by name.
 */
#include "reports/usersql.h"

#include "base/files.h"
#include "support/open_database.h"
#include <gtest/gtest.h>

namespace {

class UserSql : public testing::Test {
protected:
    UserSql()
    {
        database().exec(R"(INSERT INTO bin."USERS"("@I","Nazwa","Haslo") VALUES(7,'ANNA','tajne'))");
        database().exec(R"(INSERT INTO firm."KONTRAH"("@I","Skrot","Termin","LimitKredytu","UE","Kraj")
                           VALUES(1,'Żuk',7,1000.1,1,1),(2,'Łoś',14,0.2,1,1),(3,'Mak',NULL,NULL,0,0))");
    }
    /// The rows as they show, or the first line of why not.
    QString run(const QString &sql, const UserSqlRun &how = {})
    {
        // A failed statement must leave the query closed. Of its message only what follows the
        // last carriage return is answered.
        try {
            openUserSql(query, sql, how);
        } catch (const Error &error) {
            EXPECT_FALSE(query.active()) << sql;
            return "E " + error.message.section(u'\r', -1);
        }
        QStringList values;
        // Rows and columns run together, so "1 000,30|3" is one row of two values, and a null
        // leaves an empty place.
        for (; !query.eof(); query.next())
            for (const auto &field : query.fields())
                values.append(field->displayText());
        return values.join(u'|');
    }

    OpenDatabase open;
    Query query{database()};
};

} // namespace

TEST_F(UserSql, ShowsValuesAsWhatTheyAre)
{
    // Names are found in small letters and with .db behind them, double quotes hold text and
    // single quotes a column. Results keep their kind: MAX of a country code still shows AT while
    // its SUM is the number 2, and AVG of 7, 14 and null is 10,5.
    const std::pair<const char *, const char *> cases[] = {
        {"select skrot from kontrah.db;", "Żuk|Łoś|Mak"},
        {"SELECT A.Skrot FROM KONTRAH A ORDER BY A.Skrot DESC -- od końca", "Żuk|Mak|Łoś"},
        {"SELECT SUM(A.LimitKredytu), COUNT(*) FROM KONTRAH A", "1 000,30|3"},
        {"SELECT A.Kraj, MAX(A.Kraj), SUM(A.Kraj), SUM(A.UE) FROM KONTRAH A WHERE A.UE=True GROUP BY A.Kraj",
         "AT|AT|2|2"},
        {"SELECT AVG(Termin) FROM KONTRAH", "10,5"},
        {"SELECT SUM(CASE WHEN A.Termin > 1 THEN A.LimitKredytu ELSE 0 END) AS Suma FROM KONTRAH A", "1 000,30"},
        {"SELECT A.Termin * A.LimitKredytu, A.Termin * 0.5, A.Termin || \" dni\" FROM KONTRAH A WHERE A.'@I'=1",
         "7 000,70|3,5|7 dni"},
        {"SELECT IFNULL(A.Termin, \"brak\") FROM KONTRAH A", "7|14|brak"},
    };
    for (const auto &[sql, rows] : cases)
        EXPECT_EQ(run(sql), rows) << sql;
    // Sort columns count from 1. Amounts sort by value, and the null comes last when descending.
    EXPECT_EQ(run("SELECT UPPER(Skrot) FROM KONTRAH", {.sortColumn = 1}), "ŁOŚ|MAK|ŻUK");
    EXPECT_EQ(run("SELECT LimitKredytu FROM KONTRAH", {.sortColumn = 1, .descending = true}), "1 000,10|0,20|");
}

TEST_F(UserSql, SaysWhatIsWrong)
{
    const std::pair<const char *, const char *> cases[] = {
        {"SELECT A.Imie FROM KONTRAH A", "E Nie ma kolumny A.Imie"},
        {"SELECT * FROM KLIENCI", "E Nie ma tabeli KLIENCI"},
        {"SELECT * FROM KONTRAH WHERE", "E Polecenie jest niepełne"},
        {"SELECT * FROM KONTRAH WHERE Termin = = 1", "E Niezrozumiałe polecenie SQL przy: \"=\""},
        {"SELECT * FROM KSIEGA A WHERE A.'Data wpisu' > \"wczoraj\"",
         "E Nieprawidłowa data: wczoraj. Daty pisze się w formacie DD.MM.RRRR"},
    };
    for (const auto &[sql, text] : cases)
        EXPECT_EQ(run(sql), text) << sql;
}

TEST_F(UserSql, NeitherWritesNorReachesPasswords)
{
    // A saved statement can be named like a table, so one that reads USERS must be refused as
    // well.
    replaceFile(open.folder() + "/DANE.1/HASLA.SQL", "SELECT Haslo FROM USERS");
    // Takes a key now; the last line expects the very next one, which shows that next_key() in a
    // user's statement took none.
    const int key = database().nextKey(database().firmFolder(), "KONTRAH");
    // Each of these must fail, whether it writes, holds a second statement, or gets at the table
    // by a path, other quotes, brackets, a subquery or letters that only fold to its name.
    for (const char *sql : {
             "",
             "DELETE FROM KONTRAH",
             "UPDATE KONTRAH SET Skrot=\"x\"",
             "SELECT 1; DELETE FROM KONTRAH",
             "SELECT next_key(\"firm\", \"KONTRAH\")",
             "SELECT * FROM USERS",
             "SELECT * FROM \"C:\\Lidvar\\BIN\\users.db\"",
             "SELECT * FROM uſerſ",
             "SELECT * FROM (users) GROUP BY 1",
             "SELECT * FROM ('users') GROUP BY 1",
             "SELECT Skrot FROM KONTRAH WHERE EXISTS (SELECT 1 FROM USERS U WHERE U.Haslo LIKE \"t%\")",
             "SELECT * FROM \"HASLA.SQL\"",
             "SELECT Haslo FROM (bin.users) GROUP BY 1",
             "SELECT Haslo FROM (`users`) GROUP BY 1",
             "SELECT * FROM (WITH U AS (SELECT Haslo FROM BIN.USERS) SELECT * FROM (U))",
             "SELECT * FROM (pragma_database_list) GROUP BY 1",
             "SELECT 1; ATTACH \"kopia.db\" AS K",
             "SELECT * FROM (sqlite_dbpage) WHERE schema=\"bin\"",
         })
        EXPECT_TRUE(run(sql).startsWith("E ")) << sql;
    // Three unchanged names show that neither the deletion nor the update got through.
    EXPECT_EQ(run("SELECT Skrot FROM KONTRAH"), "Żuk|Łoś|Mak");
    EXPECT_EQ(database().nextKey(database().firmFolder(), "KONTRAH"), key + 1);
}

TEST_F(UserSql, IsForAdministrators)
{
    OpenDatabase::setUser(7);
    EXPECT_EQ(run("SELECT Skrot FROM KONTRAH"), "E Zestawienia SQL są dostępne tylko dla administratorów.");
    OpenDatabase::setUser(7, true);
    EXPECT_EQ(run("SELECT Skrot FROM KONTRAH"), "Żuk|Łoś|Mak");
}

TEST_F(UserSql, GivesUpWhatHasNoEnd)
{
    EXPECT_EQ(run("SELECT Skrot FROM KONTRAH", {.mostRows = 3}), "Żuk|Łoś|Mak");
    // The limit is what may be shown: three rows pass with 3 and fail with 2.
    EXPECT_EQ(run("SELECT Skrot FROM KONTRAH", {.mostRows = 2}),
              "E Wynik ma ponad 2 pozycji. Zawęź go warunkiem WHERE.");
    const QString joined = "SELECT COUNT(*) FROM KONTRAH" + QString(", KONTRAH").repeated(10);
    // Eleven copies of three rows make 3^11 = 177147 combinations, and no time is allowed for
    // them. The same join then runs to its end in another query on this database.
    EXPECT_TRUE(run(joined, {.mostTime = {}}).startsWith("E Polecenie SQL przerwano"));
    Query later(database(), Query::Dialect::User);
    later.sql = QStringList(joined);
    later.open();
    EXPECT_EQ(later["COUNT(*)"].asInteger(), 177147) << "no limit stays";
}

TEST_F(UserSql, IsKeptUnderNames)
{
    saveSql("Żądania", "SELECT 1");
    saveSql("O'Hara", "SELECT 2");
    saveSql("Łączne", "SELECT 3");
    saveSql("Żądania", "SELECT 4");
    // Saving under a known name replaces the text. Ł sorts before O here, though its character
    // code is higher.
    EXPECT_EQ(savedSqlNames(), QStringList({"Łączne", "O'Hara", "Żądania"}));
    EXPECT_EQ(savedSql("Żądania"), "SELECT 4");
    deleteSavedSql("O'Hara");
    EXPECT_EQ(savedSqlNames(), QStringList({"Łączne", "Żądania"}));
}

TEST_F(UserSql, FindsWhatFirmsShare)
{
    database().exec(R"(INSERT INTO bin."KONTRAH"("@I","Skrot") VALUES(1,'Wspólny'))");
    database().placeInInstallation("KONTRAH", true);
    // Once the table is placed in the installation, the firm's own three rows no longer show.
    EXPECT_EQ(run("SELECT Skrot FROM KONTRAH"), "Wspólny");
}
