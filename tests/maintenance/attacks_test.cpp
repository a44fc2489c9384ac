/*
 * Plants symbolic links, a pipe, altered schemas and falsified archives around a temporary
 * database, then checks that the program's file, archive, repair and unpacking code refuses them
 * or does its work without being led astray. The fixture opens a database and keeps a separate
 * folder with one known file in it. Tests with links point them at that folder, run the operation,
 * and then compare the folder's list of files, and sometimes the file's text, with what was there
 * before. A thrown Error is therefore only half of such a test. Other tests look at the result
 * itself, such as the names in an archive or the tables that a repair has kept.
 */
#include "base/files.h"
#include "base/folders.h"
#include "core/layoutpictures.h"
#include "core/settings.h"
#include "core/sharedfiles.h"
#include "engine/copies.h"
#include "engine/files/fileconnection.h"
#include "engine/files/foreignfolder.h"
#include "engine/files/repair.h"
#include "engine/server/serverlogins.h"
#include "maintenance/archiving.h"
#include "maintenance/compress.h"
#include "maintenance/restoring.h"
#include "maintenance/zipfile.h"
#include "support/open_database.h"
#include "support/own_settings.h"
#include "support/scripted_messages.h"
#include "support/server.h"
#include <QScopeGuard>
#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>

using testing::HasSubstr;

namespace {

/// What a colleague who may write in the shared folder could do, or a client who sends a file.
class Attacks : public testing::Test {
protected:
    Attacks()
    {
        session().tempFolder = disk.filePath("temp");
        ForceFolders(session().tempFolder);
        replaceFile(secrets + "/klucz.txt", "tajne");
    }
    /// As if somebody did it while the program works there.
    void exchange(const QString &folder) const
    {
        // An ASSERT that fails here returns from this helper only, so the calling test runs on.
        ASSERT_TRUE(QDir().rename(folder, folder + ".stary"));
        ASSERT_TRUE(QFile::link(secrets, folder));
    }
    // Hidden files count too, so a stray journal or temporary file would show up in the
    // comparison. Folders are not listed.
    QStringList inSecrets() const { return QDir(secrets).entryList(QDir::Files | QDir::Hidden); }

    // Must stay above secrets, which is built from its path: members are initialised in the order
    // of their declaration.
    QTemporaryDir disk;
    const QString secrets = disk.filePath("dom");
    OwnSettings settings;
    OpenDatabase books;
    ScriptedMessages user;
};

} // namespace

TEST_F(Attacks, WithALinkForAFirmAreRefused)
{
    Database::create(disk.filePath("inna"));
    // Real tables lie behind the link, so the refusals below cannot come from a missing lidvar.db.
    replaceFile(secrets + "/lidvar.db", readFile(disk.filePath("inna/BIN/lidvar.db")));
    const QString firm = books.folder() + "/DANE.2";
    ASSERT_TRUE(QFile::link(secrets, firm));
    EXPECT_THROW(openFirm(firm), Error);
    // The extra parentheses keep the commas within the braces from splitting the macro's
    // arguments.
    EXPECT_THROW((Archiving{disk.filePath("kopia.spx"), {{2, "CIS"}}}.run()), Error);
    EXPECT_THROW(isFolderSound(firm), Error);
    EXPECT_EQ(inSecrets(), QStringList({"klucz.txt", "lidvar.db"}));
}

/// A client's database would bring the books of the one who takes it over.
TEST_F(Attacks, WithALinkForTablesBringNoOthers)
{
    const QString sent = disk.filePath("DANE.1"), taken = disk.filePath("DANE.2");
    copyTablesTo(database(), session().firm().folder, secrets + "/lidvar.db");
    ForceFolders(sent);
    ASSERT_TRUE(QFile::link(secrets + "/lidvar.db", sent + "/lidvar.db"));
    EXPECT_THROW(ForeignFolder(sent).copyTablesInto(taken, false), Error);
    EXPECT_EQ(FileSizeOf(taken + "/lidvar.db"), 0);
    // The same tables are accepted when reached through their real folder, which shows that the
    // link caused the refusal above, not the content.
    EXPECT_NO_THROW(ForeignFolder(secrets).copyTablesInto(taken, false));
}

/// Who holds a folder goes on in it, wherever its name leads by now.
TEST_F(Attacks, WithALinkInTheWayOfWorkLeadNowhere)
{
    const QString folder = disk.filePath("DANE.1");
    copyTablesTo(database(), session().firm().folder, folder + "/lidvar.db");
    replaceFile(folder + "/notatka.txt", "x");
    {
        // Both the connection and the held folder must exist before exchange(), since the test is
        // about work already begun when the name starts to lead elsewhere. The inner block closes
        // them before the results are read.
        FileConnection tables(folder + "/lidvar.db");
        const HeldFolder held = HeldFolder::around(folder + "/lidvar.db");
        exchange(folder);
        tables.exec("CREATE TABLE x(y)");
        CompressFolderSqx(held, "VDANE.ZIP", ";.lock;");
    }
    EXPECT_EQ(inSecrets(), QStringList("klucz.txt"));
    // The ZIP has to be in the renamed folder, where the held one went. The exact list also shows
    // that the archive does not contain itself; it is sorted so that the order of packing does not
    // matter.
    QStringList packed = checkZip(folder + ".stary/VDANE.ZIP");
    packed.sort();
    EXPECT_EQ(packed, QStringList({"lidvar.db", "notatka.txt"}));
}

/// Settings, layouts and logs are opened by name, each time.
TEST_F(Attacks, WithALinkForTheInstallationGetNoFiles)
{
    const QString folder = books.folder() + "/BIN";
    exchange(folder);
    EXPECT_THROW(programIni().write(u"Ogólne", u"Nazwa programu", "Lidvar"), Error);
    EXPECT_THROW(replaceSharedFile("klucz.txt", "x"), Error);
    EXPECT_THROW(readSharedFile("klucz.txt"), Error);
    EXPECT_EQ(inSecrets(), QStringList("klucz.txt"));
    EXPECT_EQ(readFile(secrets + "/klucz.txt"), "tajne");
    // Removes the link itself, not what it leads to, so that the real BIN can get its name back
    // before the fixture is torn down.
    QFile::remove(folder);
    QDir().rename(folder + ".stary", folder);
}

/// Whatever opens, makes, moves or deletes files below the database's folder, and wherever the link is on the way.
TEST_F(Attacks, WithALinkOnTheWayReachNoFile)
{
    ForceFolders(books.folder() + "/TEMP/praca");
    replaceFile(disk.filePath("x"), "x");
    // The order matters. TEMP/praca becomes a link first, so in the second round
    // DeleteFolderTree() meets that link inside TEMP and must remove it without emptying secrets;
    // the check of secrets after that round would show it. With TEMP replaced first, there would
    // be no real folder left to hold praca.
    for (const char *name : {"TEMP/praca", "TEMP", "images"}) {
        const QString folder = books.folder() + '/' + name;
        DeleteFolderTree(folder);
        // The name must be free for the link. The result is ignored, as the folder may be gone
        // already.
        QDir().rmdir(folder);
        ASSERT_TRUE(QFile::link(secrets, folder));
        // One path leads to a file that exists, so reading, deleting or moving it could succeed
        // through the link; the other needs a new folder on the way.
        const QString known = folder + "/klucz.txt", fresh = folder + "/nowe/a.ini";
        const std::pair<const char *, std::function<void()>> ways[]{
            {"read", [&] { readFile(known); }},
            {"read own", [&] { readOwnFile(known); }},
            {"replace", [&] { replaceFile(known, "x"); }},
            {"make a folder", [&] { replaceFile(fresh, "x"); }},
            {"settings", [&] { IniStore(folder + "/a.ini").write(u"s", u"a", 1); }},
            {"delete", [&] { DeleteFileOrRaise(known); }},
            {"delete all", [&] { DeleteAllFilesIn(folder); }},
            {"move in", [&] { RenameFileReplacing(disk.filePath("x"), known); }},
            {"move out", [&] { RenameFileReplacing(known, disk.filePath("y")); }},
            {"tables", [&] { FileConnection(folder + "/lidvar.db", FileConnection::Create); }},
        };
        for (const auto &[way, tried] : ways)
            EXPECT_THROW(tried(), Error) << name << ", " << way;
        EXPECT_EQ(inSecrets(), QStringList("klucz.txt")) << name;
        // The list of names alone would not reveal a file that was overwritten in place.
        EXPECT_EQ(readFile(secrets + "/klucz.txt"), "tajne") << name;
    }
}

/// An archive brings pictures, and takes them along.
TEST_F(Attacks, WithALinkForPicturesGetNone)
{
    // Laid down before folderOfPictures() is called: if that call carried this file through the
    // link, the final list of secrets would show it.
    replaceSharedFile("images.authorized_keys", "obcy");
    ASSERT_TRUE(QFile::link(secrets, books.folder() + "/images"));
    folderOfPictures();
    replaceFile(disk.filePath("logo.png"), "logo");
    EXPECT_THROW(addPicture(disk.filePath("logo.png")), Error);
    EXPECT_THROW((Archiving{disk.filePath("kopia.spx"), {{0, {}}}}.run()), Error);
    EXPECT_EQ(inSecrets(), QStringList("klucz.txt"));
}

/// Some keep their data on another disk.
TEST_F(Attacks, LeaveADatabaseBehindALinkAlone)
{
    // Here the link leads to the database's folder as a whole and is not below it, so opening,
    // writing settings, adding pictures and archiving must all work through it.
    const QString link = disk.filePath("Lidvar");
    ASSERT_TRUE(QFile::link(books.folder(), link));
    closeDatabase();
    session().databaseFolder = link;
    openDatabase(link);
    openFirm(link + "/DANE.1");
    programIni().write(u"Ogólne", u"Nazwa programu", "Lidvar");
    replaceFile(disk.filePath("logo.png"), "logo");
    addPicture(disk.filePath("logo.png"));
    // Read by the real path, to prove that the picture arrived behind the link.
    EXPECT_EQ(readFile(books.folder() + "/images/logo.png"), "logo");
    EXPECT_NO_THROW((Archiving{disk.filePath("kopia.spx"), {{0, {}}, {1, "FIRMA 1"}}}.run()));
}

/// On an office's server, where ANNA writes in firm 2 alone.
TEST_F(Attacks, OnAServerSpoilNoArchive)
{
    const TestServer &server = TestServer::instance();
    const QString root = server.newOffice("PIERWSZE1");
    const auto leave = [&](const QString &user) {
        closeDatabase();
        session().databaseFolder.clear();
        hasSharedFile({}); // lets the server go
        workOnServerAs(root, user);
    };
    // Runs however the test ends, also after a failed ASSERT or an exception. It leaves the office
    // before dropping it, and is declared after the lambda and variables that it refers to, so
    // they still exist then.
    const auto left = qScopeGuard([&] {
        leave("");
        server.drop(root);
    });
    const auto enter = [&](const QString &user) {
        leave(user);
        openDatabase(root);
        // Set again here because leave() has cleared it.
        session().databaseFolder = root;
        openFirm(root + "/DANE.2");
    };
    enter("ADMIN");
    database().exec(R"(INSERT INTO bin."FIRM"("@I","Nazwa","Katalog") VALUES(1,'BUK','DANE.1'),(2,'CIS','DANE.2'))");
    programIni().write(u"Firma_1", u"Klucz", "dawny");
    keepLogin(database(), "ANNA", false, {});
    openFirmsTo(database(), 2, {2});
    limitLogin(database(), "ANNA", true, 2);

    // An earlier server let everybody write these.
    replaceSharedFile("\u00A0program.ini", "[Firma_1]\r\nKlucz=obcy");
    replaceSharedFile("Lidvar.db-journal", "x"); // which belongs to tables where names match in any case
    replaceSharedFile("FIRM.db", "x"); // as an earlier program called its table

    enter("ANNA");
    // BUK, the other firm in the table, must not be named to ANNA.
    EXPECT_EQ(dueArchives(),
              "Ostatnia archiwizacja danych odbyła się:\r\r- CIS: jeszcze się nie odbyła\r\rArchiwizować dane?");
    const QString file = disk.filePath("kopia.spx");
    const ArchiveInfo::Part general, own{2, "CIS"};
    const auto archiveAll = [&] { Archiving{file, {general, own}}.run(); };
    // The message is matched as well, so an Error for some other reason does not pass for the
    // refusal. The same two parts succeed below, where only the third field differs.
    EXPECT_THAT(archiveAll, testing::ThrowsMessage<Error>(HasSubstr("dostęp do wszystkich firm")));
    EXPECT_NO_THROW((Archiving{file, {own}}.run()));
    EXPECT_NO_THROW((Archiving{file, {general, own}, true}.run())) << "for the client, with nothing of other firms";

    enter("ADMIN");
    Archiving{file, {general}}.run();
    ZipReader whole(file);
    // The empty body is intended: the loop stops at the entry of the general part, which is an
    // archive itself and is unpacked to be read in turn.
    while (whole.next() && whole.name() != general.file()) { }
    whole.extractTo(disk.filePath("bin.bak"));
    QStringList names;
    for (ZipReader part(disk.filePath("bin.bak")); part.next();) {
        names << part.name();
        // The planted file whose name starts with a no-break space says Klucz=obcy, so finding
        // dawny shows that the genuine settings were packed. Other names pass here and are caught
        // by the exact list below.
        EXPECT_TRUE(part.name() != "program.ini" || part.contents(1 << 20).contains("Klucz=dawny"));
    }
    EXPECT_EQ(names, QStringList({"lidvar.db", "program.ini"}));
}

/// SQLite would wait for it for ever.
TEST_F(Attacks, WithAPipeForAJournalStopNothing)
{
    const QString folder = disk.filePath("DANE.1");
    copyTablesTo(database(), session().firm().folder, folder + "/lidvar.db");
    // SQLite looks for a journal under this name beside the tables, and opening a pipe for reading
    // blocks until somebody opens it for writing. A failure would thus show as a test that hangs.
    ASSERT_EQ(::mkfifo(qPrintable(folder + "/lidvar.db-journal"), 0666), 0);
    EXPECT_TRUE(isFolderSound(folder));
    FileConnection(folder + "/lidvar.db").exec("CREATE TABLE x(y)");
}

/// SQLite stores a table without the query that it was made by, and a repair makes it anew.
TEST_F(Attacks, WithAQueryInPlaceOfATableRunNothing)
{
    const QString folder = disk.filePath("DANE.1");
    copyTablesTo(database(), session().firm().folder, folder + "/lidvar.db");
    {
        FileConnection tables(folder + "/lidvar.db");
        tables.exec("CREATE TABLE obca(x)");
        // Lets the next statement edit the stored declaration directly. If a repair replayed that
        // text, it would run the SELECT in it.
        tables.exec("PRAGMA writable_schema=ON");
        tables.exec("UPDATE sqlite_schema SET sql='CREATE TABLE obca AS SELECT 1 AS x' WHERE name='obca'");
    }
    const Rescue rescue(folder);
    EXPECT_TRUE(FileConnection(rescue.root() + "/DANE/lidvar.db")
                    .texts("SELECT name FROM sqlite_schema WHERE name='obca'")
                    .isEmpty());
}

/// They would be reckoned for each row that is read, checked or written.
TEST_F(Attacks, WithExpressionsInTheirTablesAreRefused)
{
    const QString file = disk.filePath("lidvar.db");
    const auto taken = [&](const char *declaration) {
        // Each call needs a fresh copy, as creating usual a second time in the same tables would
        // fail.
        copyTablesTo(database(), session().firm().folder, file);
        FileConnection tables(file);
        const auto indexes = [&] { return tables.texts("SELECT name FROM sqlite_schema WHERE type='index'").size(); };
        tables.exec("CREATE TABLE usual(a TEXT COLLATE polish, b INTEGER DEFAULT 1, UNIQUE(a, b))");
        // UNIQUE(a, b) gives usual an automatic index, which is counted here. After dropPrograms()
        // an added index must be gone and this one still there, so the count has to return to the
        // same number.
        const auto usual = indexes();
        // Stands outside the try, so that a declaration which SQLite itself rejects fails the test
        // instead of counting as a refusal.
        tables.exec(declaration);
        try {
            tables.dropPrograms();
        } catch (const Error &) {
            return false;
        }
        EXPECT_EQ(indexes(), usual) << declaration;
        return true;
    };
    // Indexes and views hold no data of their own, so they can be dropped and the tables still
    // taken.
    for (const char *declaration : {"CREATE INDEX x ON usual(hex(zeroblob(9)))",
                                    "CREATE INDEX x ON usual(a) WHERE a||a>b", "CREATE VIEW x AS SELECT 1"})
        EXPECT_TRUE(taken(declaration)) << declaration;
    // These expressions belong to the table itself, so the whole is refused. The last two hide a
    // CHECK between double quotes that stand in bracketed names or comments: a search that took
    // them for the ends of a quoted text would skip the CHECK.
    for (const char *declaration : {
             "CREATE TABLE x(a, b AS (hex(zeroblob(900000000))))",
             "CREATE TABLE x(a, b AS (a||a) STORED)",
             "CREATE TABLE x(a CHECK(a||a>a))",
             "CREATE TABLE x(a DEFAULT (hex(zeroblob(9))))",
             "CREATE TABLE x([a\"b] CHECK(a||a>a), a, [c\"d])",
             "CREATE TABLE x(a /* \" */ CHECK(a||a>a) /* \" */)",
         })
        EXPECT_FALSE(taken(declaration)) << declaration;
}

/// 40 KB can become 3 GB, at once or in two steps.
TEST_F(Attacks, WithAnArchiveOfNothingAreRefused)
{
    QByteArray packed;
    ZipWriter zip([&](QByteArrayView bytes) { packed.append(bytes); });
    zip.add("x", QByteArray(0x100001, '\0'), {});
    zip.finish();
    replaceFile(disk.filePath("x.zip"), packed);
    ZipReader outer(disk.filePath("x.zip"));
    ASSERT_TRUE(outer.next());
    EXPECT_THROW(outer.copyTo(disk.filePath("x")), Error);

    // Sizes in a ZIP are little-endian, so 0x00100001 becomes 0x10100001, a claim of 269,484,033
    // bytes. The length 4 is given because the literals contain zero bytes.
    replaceFile(disk.filePath("y.zip"), packed.replace(QByteArray("\1\0\x10\0", 4), QByteArray("\1\0\x10\x10", 4)));
    ZipReader large(disk.filePath("y.zip"));
    ASSERT_TRUE(large.next());
    // The answer must be ready before extractTo() asks; No ends the unpacking and may leave no
    // file.
    user.answer(Answer::No);
    EXPECT_THROW(large.extractTo(disk.filePath("x")), AbortError);
    EXPECT_FALSE(pathExists(disk.filePath("x")));
}

/// 30 KB can become 3 GB.
TEST_F(Attacks, WithAnArchiveThatFillsTheDiskAreRefused)
{
    EXPECT_THROW(checkRoomFor(disk.filePath("x"), qint64(1) << 60), Error);
    QByteArray packed;
    ZipWriter zip([&](QByteArrayView bytes) { packed.append(bytes); });
    zip.add("x", QByteArray(5'000'000, 'x'), {});
    zip.finish();
    // 5,000,000 is 0x4C4B40, stored with its lowest byte first. The replacement claims 0x40, just
    // 64 bytes, and the ASSERT makes sure that there was something to replace.
    const QByteArray size("\x40\x4B\x4C\0", 4);
    ASSERT_TRUE(packed.contains(size));
    replaceFile(disk.filePath("x.zip"), packed.replace(size, QByteArray("\x40\0\0\0", 4)));
    ZipReader reader(disk.filePath("x.zip"));
    ASSERT_TRUE(reader.next());
    // By default this signal ends the process when a file outgrows the limit; ignored, it lets the
    // write fail with an error instead.
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit little{1'000'000, RLIM_INFINITY}, all{RLIM_INFINITY, RLIM_INFINITY};
    // 1,000,000 lies between the 64 bytes claimed and the 5,000,000 packed, so unpacking that
    // ignored the claim would hit the limit. Only the soft limit is lowered, so it can be raised
    // again.
    setrlimit(RLIMIT_FSIZE, &little);
    std::string told;
    try {
        reader.extractTo(disk.filePath("x"));
    } catch (const Error &error) {
        told = error.what();
    }
    // The limit holds for the whole process, so it is lifted before the result is checked. If
    // nothing was thrown, told is empty and the match fails.
    setrlimit(RLIMIT_FSIZE, &all);
    EXPECT_THAT(told, HasSubstr("Uszkodzone archiwum")) << "it has more than it told";
}
