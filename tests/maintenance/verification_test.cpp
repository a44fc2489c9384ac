/*
 * Runs verification over a small database in a temporary folder and checks what it copies,
 * repairs, recreates and reports as lost. The fixture builds the general data in BIN and two firms
 * in DANE.1 and DANE.2; a typical test then damages a file, drops a table or plants a link, and
 * calls verify(), which closes the database, runs and opens it again. Results are read from the
 * losses text, from the archives beside the data and by SQL. Order matters: the lidvar.db of BIN
 * or a firm is altered while the database is closed, and answers are queued before the run that
 * asks.
 */
#include "base/files.h"
#include "base/folders.h"
#include "core/opendatabase.h"
#include "core/secrets.h"
#include "database/databasefolder.h"
#include "engine/files/repair.h"
#include "engine/firmfolder.h"
#include "firms/currentfirm.h"
#include "maintenance/compress.h"
#include "maintenance/verification.h"
#include "support/own_settings.h"
#include "support/scripted_messages.h"
#include "support/uncounted.h"
#include "users/rdm.h"
#include "users/users.h"
#include <QDir>
#include <gmock/gmock.h>
#include <zip.h>

using testing::HasSubstr;

namespace {

// Maps entry names to contents. An archive that cannot be opened ends the loop at once and gives
// an empty map, so a missing copy shows up as a failed comparison.
QMap<QString, QByteArray> unpacked(const QString &archive)
{
    QMap<QString, QByteArray> files;
    zip_t *zip = zip_open(archive.toUtf8().constData(), ZIP_RDONLY, nullptr);
    zip_stat_t about;
    for (zip_uint64_t i = 0; zip && zip_stat_index(zip, i, 0, &about) == 0; ++i) {
        QByteArray &contents = files[about.name];
        contents.resize(qsizetype(about.size));
        zip_file_t *file = zip_fopen_index(zip, i, 0);
        zip_fread(file, contents.data(), about.size);
        zip_fclose(file);
    }
    zip_discard(zip);
    return files;
}

/// Firms 1 and 2; ADMIN and SZEF, the administrators, and JAN, whose group sees only the first firm.
class Verifying : public testing::Test {
protected:
    Verifying()
    {
        createDatabase(root);
        openDatabase(root);
        for (const char *firm : {"/DANE.1", "/DANE.2"})
            prepareFirmFolder(database(), root + firm);
        // The rows are stored through sql() with explicit keys, because the tests refer to firms,
        // groups and users by number. Group 1, which SZEF joins, is not inserted here; it is there
        // already, as ADMIN is.
        sql(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog") VALUES(1,'A','DANE.1'),(2,'B','DANE.2'))");
        sql(R"(INSERT INTO bin."RIGHTS"("@I","NAZWA","GO_FI") VALUES(2,'Biuro',0))");
        sql(R"(INSERT INTO bin."USERS"("@I","Nazwa","@IRights") VALUES(2,'SZEF',1),(3,'JAN',2))");
        sql(R"(INSERT INTO bin."TBRIGHTS"("@I","@I_WZOR","TABLENAME","FILTR") VALUES(900,2,'FIRMY','[@I]=1'))");
    }
    ~Verifying() override
    {
        closeDatabase();
        session().clear();
    }

    static QVariant sql(const QString &text)
    {
        // The prefix is compared with its case, and a statement that begins with WITH counts as a
        // change, not as a query.
        return text.startsWith("SELECT") ? database().value(text) : storeUncounted(text);
    }
    /// Answers what was lost. The database is open again afterwards.
    QString verify(const VerifyScope &scope = {})
    {
        // When run() throws, openDatabase() is not reached and the database stays closed. A test
        // that expects a throw must then look through a Database(root) of its own or call verify()
        // again.
        closeDatabase();
        Verification verification(root, 1);
        verification.run(scope);
        openDatabase(root);
        return verification.losses();
    }
    /// The cell of one row becomes unreadable, its neighbours stay.
    void loseRow(const QByteArray &holding)
    {
        closeDatabase();
        const QString file = root + "/BIN/lidvar.db";
        // As many bytes go in as come out, five for ADMIN, so the file keeps its length and
        // nothing behind the cell moves. Each place where the bytes occur is overwritten, so the
        // text should be peculiar to the row.
        replaceFile(file, readFile(file).replace(holding, QByteArray(holding.size(), '\xFF')));
        sqlOfClosed(R"(DROP TABLE bin."ZAWOD")"); // so that it is looked into
    }
    // The temporary Database ends with the statement, so nothing of it is left open when the run
    // begins.
    void sqlOfClosed(const QString &text) const { Database(root).exec(text); }
    // QDir sorts by name and matches the filter without regard to case. Tests rely on that order
    // when they pick a copy by its index.
    QStringList copies(const QString &folder) const { return QDir(root + folder).entryList({"*.ZIP"}); }

    OwnSettings settings;
    // Must stand before root, which is computed from it. The folder is removed after the
    // destructor's body has closed the database in it.
    QTemporaryDir home;
    const QString root = home.filePath("Księgi");
    ScriptedMessages user;
};

} // namespace

TEST_F(Verifying, TheSafetyCopyIsAZipOfWhatIsNotSkipped)
{
    const QString folder = root + "/DANE.1";
    replaceFile(folder + "/notatka żółta.txt", "treść");
    // The skipped extension is given as .png, so the capitals check that case does not matter; the
    // file under pod checks that subfolders stay out.
    replaceFile(folder + "/logo.PNG", "x");
    replaceFile(folder + "/pod/inny.txt", "x");
    const QString archive = folder + "/kopia.zip";
    for (int time = 0; time < 2; ++time) // the second finds the first
        CompressFolderSqx(HeldFolder(root, "DANE.1"), "kopia.zip", ";.png;.lock;");
    closeDatabase();
    const QMap<QString, QByteArray> expected{{"lidvar.db", readFile(folder + "/lidvar.db")},
                                             {"notatka żółta.txt", "treść"}};
    EXPECT_TRUE(unpacked(archive) == expected);
}

/// Anybody who writes in the database's folder could have put them there.
TEST_F(Verifying, FollowsNoLinkOutOfTheDatabase)
{
    const QString secret = home.filePath("dom/klucz.txt");
    replaceFile(secret, "tajne");
    ASSERT_TRUE(QFile::link(home.filePath("dom"), root + "/TEMP"));
    // Two ways out: TEMP is itself a link to a folder, and a firm's folder holds a link to a file.
    // Clearing TEMP through the first would delete klucz.txt, and packing the second would put its
    // contents into VDANE.ZIP.
    ASSERT_TRUE(QFile::link(secret, root + "/DANE.1/notatka.txt"));
    EXPECT_EQ(verify(), "");
    EXPECT_EQ(readFile(secret), "tajne");
    EXPECT_EQ(unpacked(root + "/DANE.1/VDANE.ZIP").keys(), QStringList("lidvar.db"));
}

TEST_F(Verifying, TakesTheChosenFolders)
{
    // Names that resemble a firm's folder but belong to no row of FIRM. A copy made in one of them
    // would appear in the lists below.
    for (const char *other : {"/DANE.0", "/DANE.abc", "/DANE.2.usuwana", "/TEMP/pod"})
        replaceFile(root + other + "/lidvar.db", "x");
    // Lists the folders in which the run left an archive and removes the archives, so that the
    // next scope starts with none. A folder with two copies would be named twice.
    const auto verified = [this](const VerifyScope &scope) {
        EXPECT_EQ(verify(scope), "");
        QStringList folders;
        for (const QString &name : QDir(root).entryList(QDir::Dirs))
            for (const QString &copy : copies('/' + name))
                folders << name, QFile::remove(root + '/' + name + '/' + copy);
        return folders.join(' ');
    };
    using enum VerifyScope::Firms;
    EXPECT_EQ(verified({true, None}), "BIN");
    EXPECT_EQ(verified({false, Current}), "DANE.1");
    EXPECT_EQ(verified({true, All}), "BIN DANE.1 DANE.2");
    // The same folders as in the line before, but with the last flag set no archive remains.
    EXPECT_EQ(verified({true, All, false, true}), "");
    // ADMIN and SZEF are the two users of group 1, hence 2.
    EXPECT_EQ(sql(R"(SELECT "@UC" FROM bin."RIGHTS" WHERE "@I"=1)"), 2);
    EXPECT_FALSE(pathExists(root + "/TEMP/pod/lidvar.db"));
    EXPECT_EQ(user.take(), "");
}

TEST_F(Verifying, ADamagedFileIsKeptBesideTheLastSoundCopy)
{
    // Leaves a sound VDANE.ZIP, against which the later copies are compared.
    verify();
    closeDatabase();
    const QString file = root + "/DANE.1/lidvar.db";
    const QByteArray lastSound = readFile(root + "/DANE.1/VDANE.ZIP");
    const QByteArray damaged = readFile(file).left(50'000);
    replaceFile(file, damaged);

    // A refusal must end the run with the damaged file as it was; the same run is then repeated
    // with consent.
    user.answer(Answer::No);
    EXPECT_THROW(verify(), AbortError);
    EXPECT_EQ(user.byDefault, Answer::No);
    EXPECT_TRUE(readFile(file) == damaged);
    user.answer(Answer::Yes);
    const QString losses = verify();

    EXPECT_TRUE(readFile(root + "/DANE.1/VDANE.ZIP") == lastSound);
    ASSERT_EQ(copies("/DANE.1").size(), 3);
    // Of the three archives in order of name, the middle one holds the damaged file, and the
    // losses must tell the user its path.
    const QString copy = root + "/DANE.1/" + copies("/DANE.1")[1];
    EXPECT_TRUE(unpacked(copy)["lidvar.db"] == damaged);
    EXPECT_THAT(losses.toStdString(), HasSubstr(copy.toStdString()));
}

TEST_F(Verifying, TheLastCopyOfALostFirmOutlivesItsEmptySuccessor)
{
    const QString folder = root + "/DANE.1";
    database().setFirmFolder(folder);
    // Random text makes this firm's archive unlike that of an empty one.
    sql(R"(WITH RECURSIVE n(i) AS (VALUES(1) UNION ALL SELECT i+1 FROM n WHERE i<500)
           INSERT INTO firm."KONTRAH"("@I","Skrot") SELECT i,hex(randomblob(10)) FROM n)");
    // Two runs over unchanged data leave a single archive.
    verify();
    verify();
    ASSERT_EQ(copies("/DANE.1"), QStringList("VDANE.ZIP"));
    const QByteArray full = readFile(folder + "/VDANE.ZIP");

    closeDatabase();
    QFile::remove(folder + "/lidvar.db");
    Database(root).setFirmFolder(folder); // as choosing the firm does
    // The first run meets an empty firm where a full one was, and the second could push the full
    // copy out. Exactly one archive must still equal it byte for byte.
    verify();
    verify();
    EXPECT_EQ(
        std::ranges::count(copies("/DANE.1"), full, [&](const QString &copy) { return readFile(folder + '/' + copy); }),
        1);
}

TEST_F(Verifying, ACopyThatFailsStopsTheRun)
{
    // A folder that is not empty takes the archive's name, so the copy cannot be put there. The
    // index dropped next serves as a marker: were it back, the run would have gone on to repair
    // without a copy.
    ForceFolders(root + "/BIN/VBIN.ZIP/w drodze");
    sql(R"(DROP INDEX bin."TBRIGHTS.@I_WZOR")");
    EXPECT_THROW(verify(), Error);
    EXPECT_TRUE(Database(root).value("SELECT 1 FROM bin.sqlite_schema WHERE name='TBRIGHTS.@I_WZOR'").isNull());
}

TEST_F(Verifying, LostRightsAreNoRights)
{
    // JAN's filter [@I]=1 goes with the table. A missing filter must not open both firms to him,
    // so he gets none, while ADMIN still sees two.
    sql(R"(DROP TABLE bin."TBRIGHTS")");
    EXPECT_THAT(verify().toStdString(), HasSubstr("nadać prawa do tabel: Biuro."));
    session().setUser(userNumbered(3));
    EXPECT_TRUE(firmsToChoose().isEmpty());
    EXPECT_FALSE(tableRightsOf(rightsNameOf("KSIEGA")).edit);
    session().setUser(userNumbered(1));
    EXPECT_EQ(firmsToChoose().size(), 2);
}

TEST_F(Verifying, MembersOfALostGroupAreInNoOther)
{
    // Swaps the groups: ADMIN and SZEF go from 1 to 2, JAN from 2 to 1. If the lost groups were
    // rebuilt with administrators under 1 and the old keys kept, JAN would become one of them; his
    // group must be null instead.
    sql(R"(UPDATE bin."USERS" SET "@IRights"=3-"@IRights")"); // the first key is not always the administrators'
    sql(R"(DROP TABLE bin."RIGHTS")");
    EXPECT_THAT(verify().toStdString(), HasSubstr("przydzielić grupę: JAN."));
    EXPECT_TRUE(userNumbered(2).administrator);
    EXPECT_TRUE(sql(R"(SELECT "@IRights" FROM bin."USERS" WHERE "@I"=3)").isNull());
}

TEST_F(Verifying, ALostAdminIsOpenOnlyWhenNoAdministratorIsLeft)
{
    loseRow("ADMIN");
    user.answer(Answer::Yes);
    EXPECT_THAT(verify().toStdString(), HasSubstr("Hasło musi mu nadać inny administrator"));
    EXPECT_EQ(userNumbered(1).name, "ADMIN");
    // SZEF is still an administrator, so the recreated ADMIN must not let anyone in with an empty
    // password. Once the whole table is gone nobody could set one, and the empty password is
    // accepted.
    EXPECT_THROW(checkPassword("ADMIN", ""), Error);

    sql(R"(DROP TABLE bin."USERS")");
    EXPECT_THAT(verify().toStdString(), HasSubstr("Nie ma hasła"));
    EXPECT_TRUE(checkPassword("ADMIN", "").administrator);
}

TEST_F(Verifying, FirmsOutliveTheLossOfAllGeneralData)
{
    // The entry in the second firm names contractor 7, whom its own folder does not hold; the
    // first firm has no such entry. This is the difference behind KontrGlobal being 1 for DANE.2
    // and 0 for DANE.1.
    sql("INSERT INTO " + database().schema(root + "/DANE.2") + R"(."KSIEGA"("@I","@IKontrah") VALUES(1,7))");
    closeDatabase();
    QFile::remove(root + "/BIN/lidvar.db");
    // With the general data left out of the scope the run must refuse, and must not leave a new,
    // empty BIN behind.
    EXPECT_THROW(verify({.general = false}), Error);
    EXPECT_FALSE(hasTablesFile(root + "/BIN"));

    EXPECT_THAT(verify().toStdString(), HasSubstr("ODZYSKANA FIRMA 1, ODZYSKANA FIRMA 2."));
    EXPECT_THAT(user.take().toStdString(), HasSubstr("W Brak lub zerowy rozmiar pliku BIN/lidvar.db."));
    EXPECT_EQ(sql(R"(SELECT group_concat("Katalog"||'='||"KontrGlobal") FROM bin."FIRM")"), "DANE.1=0,DANE.2=1");
    EXPECT_EQ(sql(R"(SELECT "@I" FROM bin."WALUTY" WHERE "NAZWA_NUM"=0)"), 1);
}
