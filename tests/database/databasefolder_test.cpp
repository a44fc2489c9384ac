#include "database/databasefolder.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/inifile.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "support/scripted_messages.h"
#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

namespace {

class NewDatabase : public testing::Test {
    QTemporaryDir place;

protected:
    const QString folder = place.path() + "/Księga";
    void told(const QString &program, const QString &version) const
    {
        IniFile ini;
        if (!program.isEmpty())
            ini.write(u"Ogólne", u"Nazwa programu", program);
        if (!version.isEmpty())
            ini.write(u"Ogólne", u"Wersja", version);
        replaceFile(folder + "/BIN/program.ini", ini.contents());
    }
};

} // namespace

TEST_F(NewDatabase, HasTheRowsThatTheProgramFindsByName)
{
    createDatabase(folder);
    EXPECT_TRUE(ValidateDatabaseDir(folder, Report::Quietly));
    openDatabase(folder);
    const auto value = [](const char *sql) { return database().value(sql).toString(); };
    EXPECT_EQ(value(R"(SELECT u."Nazwa"||':'||g."NAZWA" FROM bin."USERS" u JOIN bin."RIGHTS" g ON g."@I"=u."@IRights"
                       WHERE u."@I"=1)"),
              "ADMIN:Administratorzy");
    EXPECT_EQ(value(R"(SELECT "Kod" FROM bin."KRAJ" WHERE "Nazwa"='Polska')"), "PL");
    EXPECT_EQ(value(R"(SELECT count(*) FROM bin."FORMA" WHERE "Forma" IN ('Gotówka','Przelew'))"), "2");
    EXPECT_EQ(value(R"(SELECT r."KURS" FROM bin."WALUTY" w JOIN bin."WALPOZ" r ON r."@I_WALUTY"=w."@I"
                       WHERE w."NAZWA_NUM"=0)"),
              "1");
    closeDatabase();
}

/// It holds the passwords' hashes; and the next user's program must be able to write in it.
TEST_F(NewDatabase, IsOpenToWhomItsFolderIsMeantFor)
{
    const auto rights = [&](const char *name) { return QFile::permissions(folder + name) & 0x0077; };
    const QByteArray home = qgetenv("HOME");
    qputenv("HOME", QFileInfo(folder).path().toUtf8());
    QFile::setPermissions(QFileInfo(folder).path(), QFile::Permissions(0x7755));
    createDatabase(folder);
    qputenv("HOME", home);
    EXPECT_EQ(rights(""), 0);

    DeleteFolderTree(folder);
    QFile::setPermissions(folder, QFile::Permissions(0x7770));
    createDatabase(folder);
    openDatabase(folder);
    openFirm(folder + "/DANE.1");
    closeDatabase();
    for (const char *name : {"", "/BIN", "/DANE.1"})
        EXPECT_EQ(rights(name), 0x70) << name;
    for (const char *name : {"/BIN/lidvar.db", "/BIN/program.ini", "/BIN/lidvar.lock", "/DANE.1/lidvar.db"})
        EXPECT_EQ(rights(name), 0x60) << name;
}

TEST_F(NewDatabase, NeverTakesAFolderThatHoldsSomething)
{
    ForceFolders(folder);
    replaceFile(folder + "/list.txt", "moje");
    EXPECT_THROW(createDatabase(folder), Error);
    EXPECT_EQ(readFile(folder + "/list.txt"), "moje");
    EXPECT_EQ(QDir(folder + "/..").entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList{"Księga"});

    const QString beside = QDir::cleanPath(folder + "/../KSIĘGA"); // another name on this disk
    createDatabase(beside);
    EXPECT_TRUE(Database::isValid(beside));
    EXPECT_EQ(readFile(folder + "/list.txt"), "moje");
}

/// The folder of a disk can't be renamed, nor anything be written beside it.
TEST_F(NewDatabase, HasRoomOnANewDisk)
{
    ForceFolders(folder + "/lost+found");
    ForceFolders(folder + "/.newABC1/BIN"); // another program is at it, or was killed
    const QString above = QFileInfo(folder).path();
    QFile::setPermissions(above, QFile::ReadOwner | QFile::ExeOwner);
    const auto writable = qScopeGuard([&] { QFile::setPermissions(above, QFile::Permissions(0x7700)); });
    createDatabase(folder);
    EXPECT_TRUE(ValidateDatabaseDir(folder, Report::Quietly));
    EXPECT_EQ(QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList({".newABC1", "BIN", "lost+found"}));
}

TEST_F(NewDatabase, IsOpenedByItsOwnProgramAndVersion)
{
    createDatabase(folder);
    const struct {
        QString program, version;
        bool quietly;
        std::initializer_list<Answer> answers;
        bool reporting;
        QString messages;
    } cases[]{
        {"lidvar", "3.05", true, {}, true, ""},
        {"Lidvar", "2.99", false, {}, false, "E Wersja bazy danych (2.99) różni się od wersji programu (3.08)"},
        {"Lidvar", "3.10", false, {}, false, "E Wersja bazy danych (3.10) różni się od wersji programu (3.08)"},
        {"Kadry", "3.08", false, {}, false, "E Rodzaj bazy danych (KADRY) różni się od rodzaju programu (LIDVAR)"},
        {"",
         "",
         true,
         {Answer::Yes, Answer::No},
         false,
         "? NIEZNANY rodzaj bazy danych\r\n\r\nKontynuować?\n? NIEZNANA wersja bazy danych\r\n\r\nKontynuować?"},
    };
    for (const auto &c : cases) {
        told(c.program, c.version);
        EXPECT_EQ(ValidateDatabaseDir(folder, Report::Quietly), c.quietly) << c.program << c.version;
        ScriptedMessages user(c.answers);
        EXPECT_EQ(ValidateDatabaseDir(folder, Report::ToUser), c.reporting) << c.program << c.version;
        EXPECT_EQ(user.take(), c.messages);
    }
    QFile::remove(folder + "/BIN/program.ini");
    EXPECT_TRUE(ValidateDatabaseDir(folder, Report::Quietly)) << "as with an empty one";
    QFile::remove(folder + "/BIN/lidvar.db");
    EXPECT_FALSE(ValidateDatabaseDir(folder, Report::Quietly));
    EXPECT_THROW(ValidateDatabaseDir(folder, Report::ToUser), Error);
}

TEST(OlderDatabase, IsUpgradedWholeOrNotAtAll)
{
    const QTemporaryDir temp;
    const QString folder = temp.path() + "/Lidvar";
    createDatabase(folder);
    {
        Database database(folder);
        database.exec(R"(DROP TABLE bin."BANK")");
        database.exec(R"(CREATE VIEW bin."BANK" AS SELECT 1 AS "@I")"); // takes no new column
        database.exec("PRAGMA bin.user_version=1");
    }
    EXPECT_THROW(Database{folder}, Error);
    EXPECT_THROW(Database{folder}, Error); // the next start tries it again
}
