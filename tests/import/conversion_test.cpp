/*
 * Checks that a database in another folder replaces the open one completely or not at all, and
 * that the source stays as it was. The fixture opens a present database and lays an earlier one
 * beside it; a test alters the earlier one, calls convert() and then reads the present one through
 * rows(), folders() and setting(). Errors come back from convert() as text, and expectUntouched()
 * compares the present database with the state the constructor built. Crashes are staged in a
 * second process that is killed at a chosen moment.
 */
#include "base/folders.h"
#include "core/secrets.h"
#include "core/settings.h"
#include "database/replacement.h"
#include "engine/copies.h"
#include "import/conversion.h"
#include "import/earlier.h"
#include "support/books.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "support/process.h"
#include "support/scripted_messages.h"
#include <QThread>
#include <csignal>
#include <gmock/gmock.h>
#include <sqlite3.h>
#include <sys/resource.h>

namespace {

using Archive = ConverterParameters::Archive;
using testing::HasSubstr;

const QString same = "? Dane z tej samej wersji programu. Przenieść dane bez konwersji?";

/// The open database has the firms "OBECNA" (1) and "SIÓDMA" (7), with one contractor "OBECNY".
class Converting : public testing::Test {
protected:
    Converting()
    {
        session().databaseFolder = database().root(); // where the small files lie, too
        // Taken from the session a second time: the member was initialised before the line above
        // set the database folder.
        conversion.parameters = ConverterParameters::ofSession("WINDOWS");
        database().exec(
            R"(INSERT INTO bin.FIRM("@I",Nazwa,Katalog) VALUES(1,'OBECNA','DANE.1'),(7,'SIÓDMA','DANE.7'))");
        database().exec(R"(INSERT INTO firm.KONTRAH("@I",Skrot) VALUES(1,'OBECNY'))");
        // Visits firm 7 and ends in firm 1, which is thus the current one when a test begins.
        present.setFirm(7);
        present.setFirm(1);
        ProgIniWriteString(u"Ogólne", u"Nazwa programu", "Lidvar");
        // The conversion compares the version of the source with this one: 3.10 is refused as
        // newer, 3.08 is asked about as the same.
        ProgIniWriteString(u"Ogólne", u"Wersja", "3.08");
        userIni(1).open(session().binFile("user1.ini"));
    }
    // Runs before the members are destroyed, so the user's settings are closed while their folder
    // is still there.
    ~Converting() override { userIni(1).close(); }

    /// "" when it was done, else what the user is told.
    std::string convert()
    {
        // Only Error becomes text. Another exception leaves convert() and fails the test.
        try {
            conversion.run();
            return {};
        } catch (const Error &error) {
            return error.what();
        }
    }
    // Sets the parameters and no more; convert() does the work. They stay set for later calls in
    // the same test.
    void restore(Archive kind, const QString &from, const QString &to)
    {
        conversion.parameters.archive = kind;
        conversion.parameters.archiveSource = from;
        conversion.parameters.archiveTarget = to;
    }
    /// The rows of a SELECT, "a:b c:d"; "%1" is the folder's schema.
    QString rows(const QString &name, QString sql)
    {
        // Null is shown as nothing between the colons: a row with key 2, no name and one use reads
        // "2::1".
        QStringList lines;
        for (const QVariantList &row : database().select(sql.replace("%1", database().schema(at(name))))) {
            QStringList values;
            for (const QVariant &value : row)
                values << value.toString();
            lines << values.join(':');
        }
        return lines.join(' ');
    }
    QString at(const QString &name) const { return root + '/' + name; }
    QString setting(const QString &file, const QString &section, const QString &key) const
    {
        // Reads the file anew. "-" stands for a missing key, which an empty value would not show.
        return IniStore(at(file)).read().readString(section, key, "-");
    }
    QStringList folders() const
    {
        // On a server the firms' folders are not looked for on the disk but asked of the database.
        // BIN goes first, where sorting by name puts it on the disk.
        if (!areTestsOnServer())
            return QDir(root).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
        QStringList names{"BIN"};
        for (const QString &folder : firmFolders())
            names << QFileInfo(folder).fileName();
        return names;
    }
    // Must match what the constructor writes. A change to its firms or contractor has to be made
    // here as well.
    void expectUntouched()
    {
        EXPECT_EQ(folders(), QStringList({"BIN", "DANE.1", "DANE.7"}));
        EXPECT_EQ(rows("BIN", R"(SELECT Nazwa FROM bin.FIRM ORDER BY "@I")"), "OBECNA SIÓDMA");
        EXPECT_EQ(rows("DANE.1", "SELECT Skrot FROM %1.KONTRAH"), "OBECNY");
    }

    // The order of the members matters: the root is read from the database opened above it, the
    // earlier database lies on the disk above it, and the conversion takes its folder. Destruction
    // goes the other way.
    OwnSettings settings;
    OpenDatabase present;
    // A copy of the path, so it can still be used after closeDatabase().
    const QString root = database().root();
    QTemporaryDir disk;
    // The space and the quotation marks in the name make each conversion show that paths are
    // quoted properly.
    Earlier earlier{disk.path() + "/Baza \"2\""};
    ScriptedMessages user;
    DataConversion conversion{ConverterParameters::ofSession("WINDOWS"), earlier.folder};
};

TEST_F(Converting, BringsWholeBooksAndLeavesTheSourceAlone)
{
    const QString source = disk.path() + "/Ksiegi";
    Database::create(source);
    {
        // Closed at the end of this block, because a source that somebody has open is refused.
        Database books(source);
        books.setDurable(false);
        makeBooks(books, {.firms = 2, .documents = 60});
        books.exec(R"(INSERT OR IGNORE INTO bin.USERS("@I",Nazwa) VALUES(1,'ADMIN'))");
        books.exec("ALTER TABLE firm.KSIEGA ADD COLUMN Dawna TEXT"); // so it is carried row by row
        books.exec("PRAGMA firm.user_version=1");
    }
    // Empties the file that holds the program's name and version, so there is nothing to compare
    // and no question is asked.
    replaceFile(source + "/BIN/program.ini", "");
    const QString before = contentsOf(source);
    conversion.source = source;
    QStringList names;
    std::pair<int, int> last;
    conversion.onFolder = [&](const QString &name) { names << name; };
    // Keeps the latest report, so that after the run done and all can be compared: progress must
    // end at its full count.
    conversion.onTable = [&](const QString &, int done, int all) { last = {done, all}; };

    ASSERT_EQ(convert(), "");
    EXPECT_EQ(user.take(), "") << "without a kind and a version nothing is asked";
    EXPECT_EQ(contentsOf(source), before);
    EXPECT_EQ(names, QStringList({"BIN", "DANE.1", "DANE.2"}));
    EXPECT_EQ(folders(), names);
    EXPECT_EQ(last.first, last.second);
    for (const QString firm : {"DANE.1", "DANE.2"}) {
        FileConnection from(source + '/' + firm + "/lidvar.db");
        const QString copy = disk.filePath(firm + ".db");
        // Brings the tables into a plain file first, so the same SQLite queries can be put to both
        // sides even when the database is on a server.
        copyTablesTo(database(), at(firm), copy);
        FileConnection to(copy);
        for (const QString table : {"KSIEGA", "KSIEGPOZ", "PLATNOSC", "KONTRAH"}) {
            // The columns come from the copy, which leaves out the source's extra Dawna. @UC is
            // left out because the conversion counts uses anew.
            const QString columns = to.texts(
                R"(SELECT group_concat('"'||name||'"') FROM pragma_table_info(?1) WHERE name<>'@UC')", table)[0][0];
            const QString all = "SELECT " + columns + " FROM " + table + " ORDER BY rowid";
            // Without this, two empty tables would pass as equal.
            EXPECT_GT(to.texts(all).size(), 30) << table;
            EXPECT_TRUE(to.texts(all) == from.texts(all)) << firm << table;
        }
        const QString indexes = "SELECT name FROM sqlite_schema WHERE type='index' ORDER BY 1";
        EXPECT_EQ(to.texts(indexes), from.texts(indexes));
    }
}

TEST_F(Converting, GivesOlderTablesTheirPresentShape)
{
    // REJKS keeps rows 1, 2, 5 and 9, but its AUTOINCREMENT has reached 12; CELE is empty after
    // having reached 30. TRASY has no key column at all, and the Rejestr and Skrot looked at below
    // are missing here, so they have to be made up.
    earlier.exec("DANE.1",
                 {"DROP TABLE WYP", "DROP TABLE REJKS", "DROP TABLE CELE", "DROP TABLE TRASY",
                  R"(CREATE TABLE REJKS("@I" INTEGER PRIMARY KEY AUTOINCREMENT, Dawna TEXT))",
                  "INSERT INTO REJKS VALUES(1,'a'),(2,'b'),(5,'c'),(9,'d'),(12,'e')",
                  R"(DELETE FROM REJKS WHERE "@I"=12)", R"(CREATE TABLE CELE("@I" INTEGER PRIMARY KEY AUTOINCREMENT))",
                  "INSERT INTO CELE VALUES(30)", "DELETE FROM CELE", "CREATE TABLE TRASY(Dawna TEXT)",
                  "INSERT INTO TRASY VALUES('x')", "CREATE TABLE ZBEDNA(a)", "CREATE TABLE WLASNA(a)",
                  R"(INSERT INTO QUERY("@I") VALUES(1))", R"(INSERT INTO KONTRAH("@I",Skrot) VALUES(4,'ŻAK'))",
                  "CREATE TRIGGER obcy AFTER UPDATE ON KONTRAH BEGIN DELETE FROM REJKS; END", "PRAGMA user_version=1"});
    replaceFile(earlier.folder + "/DANE.1/wlasna.txt", "x");
    // Spelled unlike the table WLASNA, so the match has to ignore case and the ending. ZBEDNA is
    // not listed and is expected to go.
    conversion.parameters.plainCopies = QStringList{"Wlasna.db"};

    ASSERT_EQ(convert(), "");
    EXPECT_EQ(rows("DANE.1", R"(SELECT "@I",Rejestr FROM %1.REJKS ORDER BY 1)"), "1:NN0 2:NN1 5:NN2 9:NN3");
    EXPECT_EQ(rows("DANE.1", R"(SELECT "@I",Skrot FROM %1.TRASY)"), "1:NN4") << "the count goes on";
    // The next key follows the highest one ever given, 12, and not the highest one left, 9.
    // Otherwise the key of a deleted row would be given out again.
    EXPECT_EQ(database().nextKey(at("DANE.1"), "REJKS"), 13);
    EXPECT_EQ(database().nextKey(at("DANE.1"), "CELE"), 31) << "also when no row is left";
    // WYP was missing and is created empty; QUERY had a row in the source, which is not carried
    // over.
    EXPECT_EQ(rows("DANE.1", "SELECT count(*) FROM %1.WYP UNION ALL SELECT count(*) FROM %1.QUERY"), "0 0");
    EXPECT_EQ(rows("DANE.1", "SELECT name FROM %1.sqlite_schema WHERE name IN ('ZBEDNA','WLASNA','obcy')"), "WLASNA");
    EXPECT_TRUE(pathExists(at("DANE.1/wlasna.txt")));
}

TEST_F(Converting, SkipsRowsThatCollideAndMakesWhatOthersReferTo)
{
    // The unique index has to go before three banks can share the number 1020. Row 1 keeps it,
    // rows 2 and 3 collide, and the account refers to the skipped row 2.
    earlier.exec("BIN",
                 {R"(DROP INDEX "BANK.@Nr banku")",
                  R"(INSERT INTO BANK("@I",Nazwa,"Nr banku") VALUES(1,'A','1020'),(2,'B','1020'),(3,'C','1020'))",
                  R"(INSERT INTO BANKACC("@I",Nazwa,"@IBank") VALUES(1,'Główny',2))"});
    // Two entries refer to contractor 8, which this firm doesn't have, so it must be made, with
    // two uses. The reference 0 in the third entry makes nothing.
    earlier.exec("DANE.1",
                 {R"(DROP INDEX "KPOPIS.Opis")", R"(INSERT INTO KPOPIS("@I",Opis) VALUES(1,'x'),(2,'x'),(3,'y'))",
                  "ALTER TABLE KSIEGA ADD COLUMN Dawna TEXT",
                  R"(INSERT INTO KSIEGA("@I","@IKontrah") VALUES(1,8),(2,8),(3,0))"});
    earlier.addFirm(2, "WSPÓLNA");
    // The contractor 8 in BIN belongs to firms with KontrGlobal. It must not be mistaken for the 8
    // that firm 1 lacks.
    earlier.exec("BIN",
                 {R"(UPDATE FIRM SET KontrGlobal=1 WHERE "@I"=2)", R"(INSERT INTO KONTRAH("@I",Skrot) VALUES(8,'W'))"});
    user.dontShowAgain = true;

    ASSERT_EQ(convert(), "");
    ASSERT_EQ(user.texts().size(), 3) << "once for each table, although it was switched off: " << user.take();
    EXPECT_THAT(user.texts()[0].toStdString(),
                testing::AllOf(testing::StartsWith("W Wystąpił błąd \"Taka pozycja już istnieje\" w trakcie konwersji "
                                                   "pliku BANK w rekordzie:\r\n@I: 2\r\n"),
                               HasSubstr("Nazwa: B"), testing::EndsWith("\r\n\r\nRekord ten zostanie pominięty.")));
    // Bank 2 comes back without a name because an account needs its key, and counts that one use.
    // Bank 3, to which nothing refers, is gone.
    EXPECT_EQ(rows("BIN", R"(SELECT "@I",Nazwa,"@UC" FROM bin.BANK ORDER BY 1)"), "1:A: 2::1");
    EXPECT_EQ(rows("DANE.1", R"(SELECT "@I",Opis FROM %1.KPOPIS ORDER BY 1)"), "1:x 3:y");
    EXPECT_EQ(rows("DANE.1", R"(SELECT "@I",Skrot,"@UC" FROM %1.KONTRAH)"), "8:NN0:2");
    EXPECT_EQ(rows("DANE.2", "SELECT Skrot FROM %1.KONTRAH"), "") << "its contractors lie in BIN";
}

TEST_F(Converting, CountsTheUsesAnew)
{
    // The 99 is wrong on purpose, and so is the raise in lidvar_uses below. Neither may enter the
    // new count, which is 12, as many as there are firms.
    earlier.exec("BIN", {R"(INSERT INTO KONTRAH("@I",Skrot,"@UC") VALUES(3,'W',99))"});
    earlier.exec(
        "DANE.1",
        {R"(INSERT INTO KSIEGA("@I","@IKontrah") VALUES(1,3))", "INSERT INTO lidvar_uses VALUES('KONTRAH',3,1)"});
    for (int firm = 2; firm <= 12; ++firm) // more than can be attached at once
        earlier.addFirm(firm, "F" + QString::number(firm));
    earlier.exec("BIN", {"UPDATE FIRM SET KontrGlobal=1"});
    ASSERT_EQ(convert(), "");
    present.setFirm(1); // makes the raises that a crash left due
    EXPECT_EQ(rows("BIN", R"(SELECT "@UC" FROM bin.KONTRAH)"), "12");
}

TEST_F(Converting, UsersOfTheTimeBeforeGroupsAreAdministrators)
{
    earlier.exec("BIN", {R"(INSERT INTO USERS("@I",Nazwa) VALUES(2,'EWA'))"});
    // An inner join, so a user without a group gives no row; an empty result means that nobody was
    // put into one.
    const QString groups =
        R"(SELECT u."Nazwa",g."NAZWA",g."GO_KS" FROM bin.USERS u JOIN bin.RIGHTS g ON g."@I"="@IRights")";
    ASSERT_EQ(convert(), "");
    EXPECT_EQ(rows("BIN", groups), "") << "who was given no group gets none";
    // Rebuilds USERS with nothing but the key and the name, so both the groups and the column that
    // refers to them are missing. This is how the conversion can tell it from the first run, where
    // the groups existed.
    earlier.exec("BIN",
                 {"DROP TABLE RIGHTS", R"(CREATE TABLE U AS SELECT "@I",Nazwa FROM USERS)", "DROP TABLE USERS",
                  "ALTER TABLE U RENAME TO USERS"});
    ASSERT_EQ(convert(), "");
    EXPECT_EQ(rows("BIN", groups + " ORDER BY 1"), "ADMIN:Administratorzy:1 EWA:Administratorzy:1");
}

TEST_F(Converting, TakesTheSameVersionAsItIs)
{
    earlier.set("BIN/program.ini", "Ogólne", "Wersja", "3.08");
    // Two equal descriptions that a real conversion would reduce to one. With the same version
    // both must arrive, as "x x".
    earlier.exec("DANE.1", {R"(DROP INDEX "KPOPIS.Opis")", R"(INSERT INTO KPOPIS("@I",Opis) VALUES(1,'x'),(2,'x'))"});
    earlier.addFirm(2, "DAWNO NIEOTWIERANA");
    // Firm 2 still has tables of an older shape although the program's version is the present one,
    // so its missing WYP must be added even here.
    earlier.exec("DANE.2", {"DELETE FROM KPOPIS", "DROP TABLE WYP", "PRAGMA user_version=1"});
    user.answer(Answer::Yes);
    ASSERT_EQ(convert(), "");
    EXPECT_EQ(user.take(), same);
    EXPECT_EQ(rows("DANE.1", "SELECT Opis FROM %1.KPOPIS"), "x x");
    EXPECT_EQ(rows("DANE.2", "SELECT count(*) FROM %1.WYP"), "0");
}

TEST_F(Converting, AsksAndRefusesBeforeItBegins)
{
    // A newer version is refused without a question. "LIDVAR" differs from "Lidvar" in case alone
    // and counts as the same program; another name is asked about before anything else.
    const struct {
        QString version, program, asked;
        std::string outcome;
    } cases[]{
        {"3.10", "Lidvar", "", "W katalogu źródłowym są dane w nowszej wersji niż w docelowym"},
        {"3.08", "LIDVAR", same, "Operation aborted"},
        {"2.95", "Inny",
         "? Rodzaj wybranej bazy danych (INNY) różni się od rodzaju programu (LIDVAR)\r\n\r\nKontynuować?",
         "Operation aborted"},
    };
    for (const auto &[version, program, asked, outcome] : cases) {
        earlier.set("BIN/program.ini", "Ogólne", "Wersja", version);
        earlier.set("BIN/program.ini", "Ogólne", "Nazwa programu", program);
        // An answer is scripted just for the cases that ask, and has to be there before convert()
        // runs.
        if (!asked.isEmpty())
            user.answer(Answer::No);
        EXPECT_EQ(convert(), outcome);
        EXPECT_EQ(user.take(), asked);
    }
    // The link leads to the present database, so comparing the paths as text would not find that
    // the folders are the same.
    QFile::link(root, conversion.source = disk.path() + "/skrot");
    EXPECT_EQ(convert(), "Wybrałeś takie same katalogi");
    // This source lies inside DANE.7, which the conversion would delete along with the data it is
    // reading.
    conversion.source = Earlier(at("DANE.7/kopia")).folder;
    EXPECT_THAT(convert(), HasSubstr("który konwersja kasuje"));
    expectUntouched();
}

TEST_F(Converting, KeepsOutOfASourceInUseAndOthersOutOfIt)
{
    {
        const Database working(earlier.folder);
        EXPECT_THAT(convert(), testing::StartsWith("Nie można wykonać konwersji danych znajdujących się w katalogu "));
        expectUntouched();
    }
    // Called while the conversion is under way: opening the source must fail then, and succeed
    // again once it has ended.
    conversion.onFolder = [&](const QString &) { EXPECT_THROW(Database{earlier.folder}, Error); };
    EXPECT_EQ(convert(), "");
    EXPECT_NO_THROW(Database{earlier.folder});
}

TEST_F(Converting, TakesBackInTheCopyWhatACrashLeftInTheSource)
{
    earlier.exec("DANE.1", {R"(INSERT INTO KONTRAH("@I",Skrot) VALUES(1,'ZAPISANY'))"});
    // Writes the changed page to the file while the transaction is still open, then waits to be
    // killed. The file then holds uncommitted data, and the journal beside it holds what is needed
    // to undo it.
    OtherProcess crashing([&](const OtherProcess::Line &parent) {
        FileConnection file(earlier.tables("DANE.1"));
        for (const char *sql : {"PRAGMA journal_mode=DELETE", "BEGIN", "UPDATE KONTRAH SET Skrot='W POŁOWIE'"})
            file.exec(sql);
        sqlite3_db_cacheflush(file.handle());
        parent.tell();
        parent.await();
    });
    crashing.await();
    crashing.kill();
    // Makes sure that the uncommitted text really reached the file; otherwise there would be
    // nothing to take back.
    ASSERT_TRUE(readFile(earlier.tables("DANE.1")).contains("W POŁOWIE"));
    const QString before = contentsOf(earlier.folder);
    ASSERT_EQ(convert(), "");
    EXPECT_EQ(rows("DANE.1", "SELECT Skrot FROM %1.KONTRAH"), "ZAPISANY");
    // The undoing must happen in the copy. Opening the source itself would roll it back and change
    // its files.
    EXPECT_EQ(contentsOf(earlier.folder), before);
}

TEST_F(Converting, TakesWhatStandsOnlyInTheLogOfTheSource)
{
    // The process is killed before it closes the file, since closing would move the log into it.
    // The row is committed but stands in the log alone.
    OtherProcess crashing([&](const OtherProcess::Line &parent) {
        FileConnection file(earlier.tables("DANE.1"));
        for (const char *sql : {"PRAGMA journal_mode=WAL", R"(INSERT INTO KONTRAH("@I",Skrot) VALUES(1,'ZAPISANY'))"})
            file.exec(sql);
        parent.tell();
        parent.await();
    });
    crashing.await();
    crashing.kill();
    // The counterpart of the check above: were the row already in the main file, ignoring the log
    // would go unnoticed.
    ASSERT_FALSE(readFile(earlier.tables("DANE.1")).contains("ZAPISANY"));
    const QString before = contentsOf(earlier.folder);
    ASSERT_EQ(convert(), "");
    EXPECT_EQ(rows("DANE.1", "SELECT Skrot FROM %1.KONTRAH"), "ZAPISANY");
    EXPECT_EQ(contentsOf(earlier.folder), before);
}

TEST_F(Converting, ChangesNothingWhenTheLastFirmFails)
{
    earlier.addFirm(2, "DRUGA");
    const QString file = earlier.tables("DANE.2");
    const QByteArray sound = readFile(file);
    // Returns the damage to be done later. The rows are captured by value, because the parameter
    // is gone by the time the function is called.
    const auto rebuilt = [&](const QString &rows) {
        return [&, rows] {
            earlier.exec("DANE.2",
                         {"DROP TABLE CELE", R"(CREATE TABLE CELE("@I",Cel TEXT))", "INSERT INTO CELE VALUES" + rows});
        };
    };
    // The second fault overwrites 4096 bytes from offset 20480 and keeps the length, so the
    // beginning of the file still looks right. The link to a missing folder comes last because
    // nothing removes it again.
    const std::pair<std::function<void()>, std::string> faults[]{
        {[&] { replaceFile(file, sound.left(sound.size() / 2)); }, "Uszkodzony zbiór " + file.toStdString()},
        {[&] { replaceFile(file, QByteArray(sound).replace(5 * 4096, 4096, QByteArray(4096, 'x'))); }, "Uszkodzony"},
        {[&] { replaceFile(file, ""); }, "Uszkodzony zbiór"},
        {[&] { earlier.exec("DANE.2", {"PRAGMA user_version=9999"}); }, "przez nowszą wersję programu"},
        {rebuilt("(1,'a'),(2,NULL)"), "Nieokreślone pole CEL w trakcie konwersji pliku CELE w rekordzie:\r\n@I: 2"},
        {rebuilt("('a','a')"), "W tabeli z danymi pole @I nie jest autoinc"},
        {rebuilt("(0,'a'),(1,'b')"), "Niezgodność identyfikatorów"},
        {[&] { QFile::link("/nie/ma/dysku", earlier.folder + "/DANE.3"); }, "Nie można odczytać katalogu"},
    };
    QFile::rename(file, earlier.folder + "/DANE.2/Ksiega.DB"); // as if it were a table of its own
    user.answer(Answer::No);
    EXPECT_EQ(convert(), "Operation aborted");
    EXPECT_THAT(user.take().toStdString(), HasSubstr("DANE.2/KSIEGA: nie można go odczytać"));
    expectUntouched();
    for (const auto &[damage, told] : faults) {
        // Undoes the fault before, so that each message comes from its own damage.
        replaceFile(file, sound);
        damage();
        EXPECT_THAT(convert(), testing::AllOf(testing::StartsWith("Błąd konwersji danych:\r\n\r\n"), HasSubstr(told)));
        expectUntouched();
    }
    earlier.exec("BIN", {"DELETE FROM USERS"});
    EXPECT_THAT(convert(), HasSubstr("nie ma żadnego użytkownika"));
}

TEST_F(Converting, ChangesNothingWhenTheDiskFills)
{
    // hex() doubles the length, so this value has 4,000,000 characters and cannot fit into a file
    // limited to 3,000,000 bytes. It is written before the limit is set.
    earlier.exec("DANE.1", {R"(INSERT INTO KONTRAH("@I",Skrot,Dane) VALUES(1,'DUŻY',hex(zeroblob(2000000))))"});
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{3'000'000, usual.rlim_max};
    // Without this the signal would end the process; ignored, it lets the write fail with an error
    // that can be reported.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const std::string told = convert();
    // Lifted before anything is checked, so that the checks themselves can write.
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_THAT(told, HasSubstr("brak miejsca na dysku (" + (areTestsOnServer() ? "/tmp" : root.toStdString())));
    expectUntouched();
}

TEST_F(Converting, PutsTheFoldersBackWhenTheLastStepFails)
{
    earlier.addFirm(2, "DRUGA");
    // Firm 7 is not in the source, so a successful conversion would drop its settings and secrets.
    // They must survive one that fails.
    ProgIniWriteString(u"Firma_7", u"Klucz", "obecny");
    writeSecret("firm 7 income 2024", "100");
    {
        // An open write transaction lets the conversion get as far as its commit and fail there.
        // It ends with this block, before the result is read.
        FileConnection writer(at("BIN/lidvar.db")); // nobody else can commit there
        writer.exec("BEGIN IMMEDIATE");
        EXPECT_THAT(convert(), HasSubstr("File is locked"));
    }
    expectUntouched();
    EXPECT_EQ(ProgIniReadString(u"Firma_7", u"Klucz"), "obecny");
    EXPECT_EQ(readSecret("firm 7 income 2024"), "100");
}

TEST_F(Converting, TheNextOpeningTakesBackWhatACrashLeftHalfDone)
{
    earlier.addFirm(2, "DRUGA");
    // The child opens a database of its own; an SQLite connection must not be carried into a
    // forked process.
    closeDatabase();
    OtherProcess crashing([&](const OtherProcess::Line &parent) {
        openDatabase(root);
        FileConnection writer(at("BIN/lidvar.db")); // holds it up before the commit
        writer.exec("BEGIN IMMEDIATE");
        parent.tell();
        convert();
    });
    crashing.await();
    // Waits up to 60,000 times 1 ms, about a minute, for the new folder to appear.
    for (int waits = 0; waits < 60'000 && !pathExists(at("DANE.2")); ++waits)
        QThread::msleep(1);
    crashing.kill();
    // The new folder is in and the old one out, but the commit is still held up: just the state
    // that has to be taken back.
    ASSERT_TRUE(pathExists(at("DANE.2")) && !pathExists(at("DANE.7")));
    // Settles before the database is opened, since the folders don't yet fit the tables that name
    // them.
    settleReplacementIn(root);
    openDatabase(root);
    expectUntouched();
}

TEST_F(Converting, TheNextOpeningCompletesWhatWasCommitted)
{
    // Nothing refers to this bank, so its 5 uses must have become 0 at the end.
    earlier.exec("BIN", {R"(INSERT INTO BANK("@I","@UC") VALUES(1,5))"});
    writeSecret("firm 1 income 2024", "100");
    {
        // Goes through the steps of a replacement by hand and stops after putInPlace(), which
        // leaves the finishing work to the next opening.
        Replacement replacement;
        replaceFile(replacement.draft() + "/BIN/lidvar.db", readFile(earlier.tables("BIN")));
        replacement.addInstallationTables();
        replacement.remove("DANE.7");
        replacement.putInPlace();
    }
    closeDatabase();
    settleReplacementIn(root);
    openDatabase(root);
    settleReplacement();
    EXPECT_EQ(folders(), QStringList({"BIN", "DANE.1"}));
    EXPECT_EQ(rows("BIN", R"(SELECT f.Nazwa,b."@UC" FROM bin.FIRM f, bin.BANK b)"), "STARA:0");
    EXPECT_EQ(readSecret("firm 1 income 2024"), "");
}

TEST_F(Converting, FirmsFindTheirFoldersInsideTheDatabase)
{
    for (int firm = 2; firm <= 4; ++firm)
        earlier.addFirm(firm, "F" + QString::number(firm));
    // Firm 1 points outside the database, firm 2 at BIN, firm 3 at a name in small letters, and
    // firm 4 gets null because the CASE has no ELSE. Each must end up with DANE and its own
    // number.
    earlier.exec("BIN",
                 {R"(UPDATE FIRM SET Katalog=CASE "@I" WHEN 1 THEN 'DANE.1/../../obce' WHEN 2 THEN 'BIN')"
                  " WHEN 3 THEN 'dane.3' END"});
    QDir source(earlier.folder);
    source.rename("DANE.3", "dane.3");
    // DANE.5 is carried over although no firm has it; DANE.0 and the name with further numbers
    // after the 4 are not.
    for (const char *other : {"DANE.0", "DANE.4.2024.1.1", "DANE.5"})
        source.mkdir(other);
    ASSERT_EQ(convert(), "");
    EXPECT_EQ(rows("BIN", R"(SELECT Katalog FROM bin.FIRM ORDER BY "@I")"), "DANE.1 DANE.2 DANE.3 DANE.4");
    EXPECT_EQ(folders(), QStringList({"BIN", "DANE.1", "DANE.2", "DANE.3", "DANE.4", "DANE.5"}));
}

// The parameter says whether the settings of the source are taken over, so each case runs once
// with them and once without.
class ConvertingSettings : public Converting, public testing::WithParamInterface<bool> { };
INSTANTIATE_TEST_SUITE_P(WithAndWithout, ConvertingSettings, testing::Bool());

TEST_P(ConvertingSettings, NewFirmsAndUsersInheritNothing)
{
    // "here" is the present database, "there" the source, "-" no value. Firma_1 has both: with
    // settings it gets the source's, without them none, because the new firm 1 is a different firm
    // from the old one.
    const struct {
        QString file, section;
        bool here, there; ///< who has a value
        QString with, without; ///< whose it is afterwards
    } cases[]{
        {"BIN/program.ini", "Ogólne", true, true, "here", "here"},
        {"BIN/program.ini", "Firma_1", true, true, "there", "-"},
        {"BIN/program.ini", "Firma_7", true, false, "-", "-"},
        {"BIN/program.ini", "Zaawansowane", true, true, "there", "here"},
        {"BIN/user1.ini", "S", true, true, "there", "-"},
        {"BIN/user2_2.ini", "S", true, false, "-", "-"},
        {"BIN/userQ2.ini", "S", true, false, "-", "-"},
        {"BIN/log2.txt", "S", true, true, "-", "-"},
        {"BIN/1024x768.ini", "S", true, true, "here", "here"},
        {"BIN/800BQ.ini", "S", false, true, "-", "-"},
        {"BIN/Print.ini", "S", true, true, "there", "here"},
        {"BIN/dodatkowe.ini", "S", true, true, "there", "there"},
        {"BIN/bank.ini", "S", true, true, "there", "there"},
        {"BIN/urzskarb.ini", "S", true, false, "-", "-"},
        {"BIN/Faktura.MKL", "S", true, true, "there", "there"},
        {"BIN/Wlasna.mkl", "S", true, false, "here", "here"},
        {"DANE.1/firma.ini", "S", true, true, "there", "-"},
        {"DANE.1/inna.ini", "S", true, false, "-", "-"},
    };
    // On a server the files in firms' folders are left out of the comparison; those in BIN are
    // checked everywhere.
    const auto isKept = [](const QString &file) { return !areTestsOnServer() || file.startsWith("BIN"); };
    for (const auto &one : cases) {
        if (one.here && isKept(one.file))
            IniStore(at(one.file)).write(one.section, u"Klucz", "here");
        if (one.there) // spelled otherwise, as on another system
            earlier.set(one.file.section('/', 0, 0) + '/' + one.file.section('/', 1).toLower(), one.section, "Klucz",
                        "there");
    }
    // Secrets tied to a firm or user number must vanish with their owner, whereas the proxy's
    // belongs to the installation and stays: "||x".
    const QStringList secrets{"firm 1 income 2024", "user 1 mail", "proxy"};
    for (const QString &secret : secrets)
        writeSecret(secret, "x");

    conversion.withSettings = GetParam();
    ASSERT_EQ(convert(), "");
    for (const auto &one : cases) {
        if (!isKept(one.file))
            continue;
        EXPECT_EQ(setting(one.file, one.section, "Klucz"), GetParam() ? one.with : one.without)
            << one.file << one.section;
    }
    EXPECT_EQ(ProgIniReadString(u"Ogólne", u"Wersja"), "3.08");
    EXPECT_EQ(readSecret(secrets[0]) + '|' + readSecret(secrets[1]) + '|' + readSecret(secrets[2]), "||x");
}

TEST_F(Converting, RestoresOneFirmOfAnArchiveOverItsDamagedFile)
{
    earlier.exec("DANE.1", {R"(INSERT INTO KSIEGA("@I","@IWaluta") VALUES(1,1))", "DROP TABLE WYP"});
    earlier.set("DANE.1/firma.ini", "S", "Klucz", "z archiwum");
    database().exec(R"(INSERT INTO bin.WALUTY("@I") VALUES(1))");
    // Reserves 50 keys, so the next free one is given + 50. The restored firm must go on from
    // there, though the archive knows nothing of those keys and the firm's own file is destroyed.
    const int given = database().nextKey(at("DANE.7"), "KSIEGA", 50);
    openDatabase(root);
    replaceFile(at("DANE.7/lidvar.db"), "zniszczony");
    replaceFile(at("DANE.7/deklaracja.xml"), "x");
    writeSecret("firm 7 income 2024", "100");

    restore(Archive::Dane, earlier.folder + "/DANE.1", at("DANE.7"));
    ASSERT_EQ(convert(), "");
    EXPECT_EQ(user.take(), "");
    expectUntouched();
    EXPECT_EQ(rows("DANE.7", "SELECT count(*) FROM %1.KSIEGA UNION ALL SELECT count(*) FROM %1.WYP"), "1 0");
    // The restored entry refers to currency 1 in BIN, so its use has to be counted there too.
    EXPECT_EQ(rows("BIN", R"(SELECT "@UC" FROM bin.WALUTY)"), "1");
    EXPECT_EQ(database().nextKey(at("DANE.7"), "KSIEGA"), given + 50);
    EXPECT_EQ(setting("DANE.7/firma.ini", "S", "Klucz"), "z archiwum");
    EXPECT_TRUE(pathExists(at("DANE.7/deklaracja.xml")));
    // It is still the same firm, so its secrets stay, unlike in a whole conversion.
    EXPECT_EQ(readSecret("firm 7 income 2024"), "100");

    // The same archive into a folder that doesn't exist yet.
    restore(Archive::Dane, earlier.folder + "/DANE.1", at("DANE.8"));
    EXPECT_EQ(convert(), "");
    EXPECT_EQ(rows("DANE.8", "SELECT count(*) FROM %1.KSIEGA"), "1");
}

TEST_F(Converting, RestoresTheGeneralDataOfAnArchiveAndNothingElse)
{
    const QString bin = earlier.folder + "/BIN";
    // In turn: general data into a firm's folder, general data passed off as a firm's, a target
    // outside the database, and a source without a firm's data.
    for (const auto &[kind, from, to] : {std::tuple{Archive::Bin, bin, at("DANE.1")},
                                         {Archive::Dane, bin, at("BIN")},
                                         {Archive::Dane, bin, disk.path() + "/DANE.1"},
                                         {Archive::Dane, disk.path(), at("DANE.1")}}) {
        restore(kind, from, to);
        EXPECT_NE(convert(), "") << from << to;
        expectUntouched();
    }
    restore(Archive::Bin, bin, at("BIN"));
    ASSERT_EQ(convert(), "");
    // The list of firms now comes from the archive, while the contents of DANE.1 remain the
    // present ones.
    EXPECT_EQ(rows("BIN", "SELECT Nazwa FROM bin.FIRM"), "STARA");
    EXPECT_EQ(rows("DANE.1", "SELECT Skrot FROM %1.KONTRAH"), "OBECNY");
    EXPECT_EQ(ProgIniReadString(u"Ogólne", u"Wersja"), "3.08");
}

} // namespace
