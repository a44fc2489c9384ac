/*
 * Exercises the file layer on a real disk: names found in any case, whole-file replacement,
 * temporary folders, locks, ini files, masks and the deletion of trees. The tests on the Files
 * fixture each work in a temporary folder of their own, so they share nothing and may run in any
 * order. Ini text is checked in memory through IniFile, and through IniStore where two threads
 * write one file. Versions are compared at the end, without touching the disk.
 */
#include "base/errors.h"
#include "base/filelock.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/inistore.h"
#include "base/system.h"
#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>
#include <atomic>
#include <gtest/gtest.h>
#include <thread>

// QTemporaryDir removes the folder with the fixture, so whatever a test leaves there goes with it.
// Names are joined as they stand, backslashes included, because turning these into slashes is part
// of what is tested.
class Files : public testing::Test {
protected:
    QTemporaryDir folder;
    QString at(const QString &name) const { return folder.path() + '/' + name; }
};

TEST_F(Files, FindsNamesInAnyCase)
{
    replaceFile(at("BIN/Żółty/program.ini"), "x");
    EXPECT_EQ(findPath(at("bin\\żÓŁTY\\PROGRAM.INI")), at("BIN/Żółty/program.ini"));
    // The part that exists takes its spelling from the disk, and the rest stays as typed: bin
    // becomes BIN, while New and File.txt are kept.
    EXPECT_EQ(findPath(at("bin\\New\\File.txt")), at("BIN/New/File.txt"));
    EXPECT_EQ(readFile(at("BIN\\ŻÓŁTY\\Program.ini")), "x");
    try {
        readFile(at("none"));
        ADD_FAILURE();
    } catch (const Error &error) {
        EXPECT_EQ(error.message, "Błąd otwarcia zbioru: " + at("none") + " (nie ma takiego pliku ani katalogu)");
    }
    EXPECT_THROW(readFile("/proc/self/mem"), Error) << "it opens, and can't be read";
}

TEST_F(Files, ReplacesAWholeFileOrNothing)
{
    replaceFile(at("a.txt"), "one");
    // The file system tells A.TXT from a.txt, so without a search for the existing name there
    // would be two files here.
    replaceFile(at("A.TXT"), "two");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("a.txt"));
    replaceFile(at("b.txt"), "new");
    RenameFileReplacing(at("b.txt"), at("a.txt"));
    EXPECT_EQ(readFile(at("a.txt")), "new");
    EXPECT_FALSE(pathExists(at("b.txt")));
    // The source went away with the first rename. A failed one must leave the target as it was,
    // which the last line checks.
    EXPECT_THROW(RenameFileReplacing(at("b.txt"), at("a.txt")), Error);
    EXPECT_EQ(readFile(at("a.txt")), "new");
}

TEST_F(Files, TempFoldersArePrivateAndOnlyTheyAreRemoved)
{
    const QString temp = CreateTempFolder();
    EXPECT_EQ(QFileInfo(temp).permissions() & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
    replaceFile(temp + "/sub/file", "x");
    replaceFile(at("lidvar-ABCDEF/kept"), "x"); // the right name in the wrong place
    RemoveTempFolder(at("lidvar-ABCDEF"));
    // Being inside a temporary folder is not enough either: the path has to be that folder itself.
    RemoveTempFolder(temp + "/sub");
    EXPECT_TRUE(pathExists(at("lidvar-ABCDEF/kept")) && pathExists(temp + "/sub/file"));
    RemoveTempFolder(temp);
    EXPECT_FALSE(pathExists(temp));
}

TEST_F(Files, ALockKeepsOthersOutUntilItEnds)
{
    {
        const auto mine = FileLock::tryLock(at("lock"));
        ASSERT_TRUE(mine);
        // The second attempt comes from the same process, so the lock has to belong to the open
        // file. One that belonged to the process would be granted again.
        EXPECT_FALSE(FileLock::tryLock(at("lock")));
        EXPECT_THROW(FileLock::wait(at("lock"), FileLock::Shared, std::chrono::milliseconds(1)), Error);
    }
    // The exclusive lock ended with the block above. Two shared ones go together, and the
    // temporary on the next line is gone by its semicolon, so it is this one that refuses the
    // exclusive lock at the end.
    const auto one = FileLock::tryLock(at("lock"), FileLock::Shared);
    EXPECT_TRUE(FileLock::tryLock(at("lock"), FileLock::Shared));
    EXPECT_FALSE(FileLock::tryLock(at("lock")));
}

TEST_F(Files, AskingForALockKeepsNobodyOut)
{
    // Asking about a file that isn't there answers no, and doesn't create it.
    EXPECT_FALSE(FileLock::isHeld(at("lock")));
    EXPECT_FALSE(pathExists(at("lock")));
    {
        const auto mine = FileLock::tryLock(at("lock"), FileLock::Shared);
        EXPECT_TRUE(FileLock::isHeld(at("lock")));
    }
    std::atomic<bool> done = false;
    // One thread keeps asking while the other takes and drops the lock. If asking took the lock
    // even for a moment, some of the 5000 attempts would be refused.
    std::thread curious([&] {
        while (!done)
            FileLock::isHeld(at("lock"));
    });
    int refused = 1; // who lists open files in /proc keeps one that was just closed for a moment, but not every time
    // A round without refusals ends the loop, so the test fails only when five rounds in a row had
    // some.
    for (int tries = 0; tries < 5 && refused > 0; ++tries) {
        refused = 0;
        for (int i = 0; i < 5000; ++i)
            refused += !FileLock::tryLock(at("lock"));
    }
    // This has to come before join(), as the thread leaves its loop on nothing else.
    done = true;
    curious.join();
    EXPECT_EQ(refused, 0);
}

TEST(IniFile, KeepsWhatItDoesNotKnow)
{
    // The bytes are Windows-1250, where F3 is ó. The comment, the odd line, the empty line and the
    // spaces around a value must all come back as they were.
    const QByteArray text =
        "; note\r\n[Og\xF3lne]\r\nWersja=3.08\r\n;Wersja=1\r\nodd line\r\n\r\n[Druk]\r\nA= x=\"y\" \r\n";
    IniFile ini(text);
    EXPECT_EQ(ini.contents(), text);
    EXPECT_EQ(ini.readString(u"OGÓLNE", u"wersja"), "3.08");
    EXPECT_EQ(ini.readString(u"druk", u"a"), " x=\"y\" ");
    // The value changes in place, and the line keeps its own spelling of the key, Wersja.
    ini.write(u"ogólne", u"WERSJA", "3.09");
    // A new key goes after the last line of its section and before the empty line that parts it
    // from the next one. A line break would split the value, so it is stored as @$%.
    ini.write(u"Ogólne", u"Nowy", "a\r\nb");
    EXPECT_EQ(
        ini.contents(),
        "; note\r\n[Og\xF3lne]\r\nWersja=3.09\r\n;Wersja=1\r\nodd line\r\nNowy=a@$%b\r\n\r\n[Druk]\r\nA= x=\"y\" \r\n");
    EXPECT_EQ(ini.readMultiline(u"Ogólne", u"Nowy"), "a\r\nb");
}

/// Whoever can write one line makes no section of it by that.
TEST(IniFile, ReadsWhatItWroteInTheSameWay)
{
    // The UTF-8 byte order mark. Together with the no-break spaces below (A0 in Windows-1250, C2
    // A0 in UTF-8) it is something a reader may skip at the start of a line, and then take the
    // rest for a section.
    const QByteArray mark = "\xEF\xBB\xBF";
    for (const QByteArray &line : QByteArrayList{QByteArray(" =[B]"), "\xA0=[B]", mark + mark + mark + "[B]",
                                                 "\t" + mark + "=\xC2\xA0[B]", mark + "\xC2\xA0=[B]"}) {
        // The same line is tried inside a section and as the very start of a file, where a mark
        // has a meaning of its own.
        const IniFile ini("[A]\r\n" + line), alone(line);
        for (const IniFile *file : {&ini, &alone}) {
            const IniFile again(file->contents());
            EXPECT_EQ(again.sections(), file->sections()) << line.toPercentEncoding().toStdString();
            EXPECT_EQ(again.contents(), file->contents()) << line.toPercentEncoding().toStdString();
            EXPECT_FALSE(again.hasSection(u"B")) << line.toPercentEncoding().toStdString();
        }
    }
}

/// Folders are called as people like.
TEST(IniFile, KeepsEveryLetter)
{
    // The file starts in Windows-1250, where B3 is ł. The folders below have letters which that
    // code page lacks, so they can't be written in it as they are.
    const QByteArray before = "[Og\xF3lne]\r\nKatalog=/home/\xB3ucja\r\n";
    for (const QString folder : {"/home/ольга", "/home/España", "/home/Ksie\u0328gowos\u0301c\u0301", "/home/😀"}) {
        IniFile ini(before);
        ini.write(u"Bazy", folder, folder);
        const IniFile read(ini.contents());
        EXPECT_EQ(read.readString(u"Bazy", folder), folder);
        EXPECT_EQ(read.readString(u"Ogólne", u"Katalog"), "/home/łucja");
        ini = read;
        // Writing the value that is already there must not count as a change.
        ini.write(u"Bazy", folder, folder);
        EXPECT_FALSE(ini.isChanged());
        // Once the section with the foreign letters is gone, the file has to be back in its first
        // encoding, byte for byte.
        ini.eraseSection(u"Bazy");
        EXPECT_EQ(ini.contents(), before) << "as other programs read it";
    }
}

TEST(IniFile, ReadsTypedValues)
{
    const IniFile ini(
        "[s]\r\nhex=0xFFFFFFFE\r\nbad=1x\r\nyes=2\r\nfloat=1,5\r\ndate=05-04-2024\r\nempty=\r\nnodate=x\r\n");
    // Hexadecimal numbers fill 32 bits with a sign: 0xFFFFFFFE is -2.
    EXPECT_EQ(ini.readInteger(u"s", u"hex"), -2);
    EXPECT_EQ(ini.readInteger(u"s", u"bad", 7), 7);
    EXPECT_TRUE(ini.readBool(u"s", u"yes"));
    EXPECT_TRUE(ini.readBool(u"s", u"bad", true));
    EXPECT_EQ(ini.readFloat(u"s", u"float"), 1.5);
    EXPECT_EQ(ini.readDate(u"s", u"date"), QDate(2024, 4, 5));
    // A missing date gives the default, but one that can't be read throws. Numbers and flags fall
    // back to the default in both cases.
    EXPECT_EQ(ini.readDate(u"s", u"none", QDate(2000, 1, 1)), QDate(2000, 1, 1));
    EXPECT_THROW(ini.readDate(u"s", u"nodate"), Error);
    // A key with nothing after the sign is present, so the default is not used.
    EXPECT_EQ(ini.readString(u"s", u"empty", "x"), "");
}

TEST_F(Files, TwoWritersOfOneIniFileBothKeepTheirValues)
{
    const auto write = [&](QStringView section) {
        // Each thread has a store of its own. One that wrote back what it had read earlier would
        // drop the keys the other thread added meanwhile.
        IniStore store(at("program.ini"));
        for (int key = 0; key < 20; ++key)
            store.write(section, QString::number(key), key);
    };
    std::thread other(write, u"a");
    write(u"b");
    other.join();
    const IniFile ini = IniFile::load(at("program.ini"));
    EXPECT_EQ(ini.keys(u"a").size(), 20);
    EXPECT_EQ(ini.keys(u"b").size(), 20);
}

TEST_F(Files, GroupsAndFolders)
{
    for (const char *name : {"a.ini", "B.INI", "c.txt", "deep/er/x"})
        replaceFile(at(name), "12345");
    EXPECT_EQ(CountFiles(at("*.ini")), 2);
    // Names to leave out are given without the extension and in any case: B.INI is skipped, a.ini
    // and c.txt make 5 + 5 = 10, and the file in deep is not counted.
    EXPECT_EQ(SumFileSizes(at("*.*"), {"b"}), 10);
    EXPECT_TRUE(SamePath(at("A.ini"), at("deep\\..\\a.INI")));
    // A path that doesn't exist is not the same as anything, even itself.
    EXPECT_FALSE(SamePath(at("none"), at("none")));
    EXPECT_EQ(ChangeExtToPdf(at("a.b.htm")) + FileNameWithoutExt("x\\a.b.htm"), at("a.b.pdf") + "a.b");
    // C.TXT is kept by its full name and a.ini by the name without its extension, which leaves
    // B.INI to be deleted.
    DeleteFilesByMask(at("*.*"), "C.TXT", {"A"});
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList({"a.ini", "c.txt"}));
}

TEST_F(Files, DeletingATreeStaysInside)
{
    replaceFile(at("outside/kept"), "x");
    replaceFile(at("tree/a/b"), "x");
    QFile::link(at("outside"), at("tree/link"));
    DeleteFolderTree(at("tree"));
    // The link is removed, not followed, and the folder itself stays, empty.
    EXPECT_TRUE(pathExists(at("outside/kept")) && QDir(at("tree")).isEmpty());
    EXPECT_THROW(DeleteFolderTree("/"), Error);
    EXPECT_THROW(DeleteFolderTree("/usr"), Error);
}

TEST(FileNames, StayInTheirFolderWhateverTheTextIs)
{
    EXPECT_EQ(safeFileName("VAT-R/UE"), "VAT-R-UE");
    for (const char16_t half : {u'\xd800', u'\xdc00'}) // of a letter
        EXPECT_FALSE(safeFileName(QString("../../x") + QChar(half)).contains(u'/'));
}

TEST_F(Files, FreeSpace)
{
    // A folder that is yet to be made can be asked about too; an empty text means there is room.
    EXPECT_EQ(CheckDiskFree(at("not/there/yet"), 1), "");
    EXPECT_THROW(CheckDiskFree(folder.path(), 1'000'000'000'000), Error);
}

TEST(System, ComparesVersions)
{
    // Parts are compared as numbers, so 41 is above 5 and 08 equals 8. As text, 41 would come
    // before 5.
    EXPECT_GT(CompareVersions("3.08.41", "3.08.5"), 0);
    EXPECT_EQ(CompareVersions("3.8", "3.08"), 0);
    EXPECT_LT(CompareVersions("3.8", "3.8.0.1"), 0);
}
