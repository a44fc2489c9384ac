/*
 * Checks how an earlier installation is found and accepted as a source, and how a converter
 * outside the program is started. The searches run in a temporary folder filled by Earlier, and a
 * function passed to InstallationSearch stops them at its border. Faults come either as an Error,
 * whose text errorOf returns, or as a message caught by ScriptedMessages. Some tests need real
 * files, permissions, links and mounted disks, and two of them skip themselves where the system
 * doesn't offer these.
 */
#include "base/errors.h"
#include "import/converterparameters.h"
#include "import/earlier.h"
#include "import/installations.h"
#include "support/scripted_messages.h"
#include <QThread>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

std::string errorOf(const std::function<void()> &action)
{
    // An empty text stands for success; an exception other than Error goes on to the test
    // framework.
    try {
        action();
        return {};
    } catch (const Error &error) {
        return error.what();
    }
}

TEST(Installations, ProposesTheFolderOfTheVersionBefore)
{
    // The number isn't simply counted down: 30x leads to 20x and 20X to 12x, but 34x to 33x and
    // 40x to 39x. A name without such a number comes back unchanged, even if it ends in x like
    // Rolex.
    for (const auto &[folder, version, proposed] : {std::array<QString, 3>{"/a/Baza.30x", "3.08", "/a/Baza.20x"},
                                                    {"Baza.20X", "2.05", "Baza.12x"},
                                                    {"Baza.34x", "3.48", "Baza.33x"},
                                                    {"Baza.40x", "4.08", "Baza.39x"},
                                                    {"/a/Baza", "3.08", "/a/Baza"},
                                                    {"/a/Rolex", "3.08", "/a/Rolex"}})
        EXPECT_EQ(previousVersionFolder(folder, version), proposed);
}

TEST(Installations, TellsWhyAFolderIsNoSource)
{
    const QTemporaryDir disk;
    const auto told = [&](const QString &name) { return errorOf([&] { checkSourceFolder(disk.filePath(name)); }); };
    Earlier{disk.filePath("dobra")};
    QDir(disk.filePath("dobra")).rename("BIN", "Bin");
    makeDatabase(disk.filePath("bez ustawień"));
    replaceFile(disk.filePath("dawna/BIN/Users.db"), "x"); // a table that was a file of its own
    // Empty settings are enough to pass; what counts is that the file is there.
    replaceFile(disk.filePath("dawna/BIN/program.ini"), "");
    EXPECT_EQ(told("dobra"), "");
    EXPECT_EQ(told("brak"), "Błąd. Wybrany katalog nie zawiera danych źródłowych");
    EXPECT_EQ(told("bez ustawień"), "Błąd. Wybrany katalog ma nieprawidłową strukturę");
    EXPECT_EQ(told("dawna"), "");
}

class Searching : public testing::Test {
protected:
    /// What is found before the search leaves the test's folder.
    QStringList search(const QString &start)
    {
        QStringList names;
        // The last function answers false for a folder outside the test's own, which ends the
        // search before it goes through the rest of the disk.
        InstallationSearch{"Lidvar", "3.08", disk.filePath("obecna"),
                           [&](const Installation &found) { names << found.folder.mid(disk.path().size() + 1); },
                           [&](const QString &folder) { return folder.startsWith(disk.path()); }}
            .run(start);
        names.sort();
        return names;
    }
    QTemporaryDir disk;
};

TEST_F(Searching, ListsOnlyEarlierInstallationsOfThisProgram)
{
    Earlier{disk.filePath("obecna"), "3.08"};
    Earlier{disk.filePath("a/.ukryty/głęboko"), "2.95", "LIDVAR Plus"};
    // Beside the present 3.08, version 3.09 is still listed and 3.10 isn't.
    Earlier{disk.filePath("b"), "3.09"};
    Earlier{disk.filePath("nowsza"), "3.10"};
    Earlier{disk.filePath("obca"), "2.95", "Inny"};
    Earlier{disk.filePath("bez wersji"), ""};
    makeDatabase(disk.filePath("rura"));
    ::mkfifo(qPrintable(disk.filePath("rura/BIN/program.ini")), 0600); // reading it would never end
    // Followed, this link would lead back to the top and find b again by a longer path; the next
    // one would give b a second name.
    QFile::link(disk.path(), disk.filePath("a/pętla"));
    QFile::link(disk.filePath("b"), disk.filePath("skrót"));
    for (const char *start : {"obecna/BIN", "nie/ma/takiego"})
        EXPECT_EQ(search(disk.filePath(start)), QStringList({"a/.ukryty/głęboko", "b"})) << start;
}

TEST_F(Searching, PassesByWhatItMayNotRead)
{
    for (const char *name : {"a", "m/zamknięta", "z"})
        Earlier{disk.filePath(name)};
    ::chmod(qPrintable(disk.path()), 0755);
    ::chmod(qPrintable(disk.filePath("m")), 0);
    // Permission bits don't stop root, so the search runs as another user. Only the effective user
    // changes, so that root can be taken back; this must happen before m is opened again, and m
    // must be open for the temporary folder to be removed.
    const bool wasRoot = ::geteuid() == 0 && ::seteuid(65534) == 0; // who may read everything
    const bool reachable = QFile(disk.filePath("a/BIN/program.ini")).open(QIODevice::ReadOnly);
    const QStringList found = reachable ? search(disk.path()) : QStringList();
    ASSERT_TRUE(!wasRoot || ::seteuid(0) == 0);
    ::chmod(qPrintable(disk.filePath("m")), 0755);
    if (!reachable)
        GTEST_SKIP() << "the temporary folder is closed to other users";
    EXPECT_EQ(found, QStringList({"a", "z"}));
}

TEST_F(Searching, StaysOnItsDisk)
{
    struct stat root, devices; // "/dev" is a small disk inside a large one, and has others inside it
    if (::stat("/", &root) != 0 || ::stat("/dev", &devices) != 0 || root.st_dev == devices.st_dev)
        GTEST_SKIP() << "not on this system";
    QStringList entered;
    // The bound of 10,000 folders ends a search that strays from the small disk into the large
    // one.
    const auto entering = [&](const QString &folder) { return (entered << folder).size() < 10'000; };
    EXPECT_TRUE((InstallationSearch{"Lidvar", "3.08", {}, [](const Installation &) {}, entering}.run("/dev")));
    EXPECT_TRUE(entered.contains("/dev"));
    EXPECT_FALSE(entered.contains("/") || entered.contains("/dev/pts"));
}

TEST(ConverterParameters, TellWhatIsMissing)
{
    // The order of the checks shows here: folder, version, program, environment. The case with
    // 3.18 lacks the program's name too, yet hears only of its version, while 3.05 gets past that
    // check.
    const std::pair<ConverterParameters, QString> cases[]{
        {{"", "", "3.08", "Lidvar", "WINDOWS"},
         "KONWERTER musi być wywołany\r\nz menu Zbiory-Narzędzia-Konwerter głównego programu"},
        {{"/b", "", "3.18", "", ""}, "Niewłaściwa wersja konwertera (3.08)"},
        {{"/b", "", "3.05", "", ""}, "Błędne wywołanie - nieokreślona nazwa programu"},
        {{"/b", "", "3.08", "Lidvar", "Linux"}, "Błędne wywołanie - nieokreślone środowisko żródłowych danych"},
        {{"/b", "", "3.08", "Lidvar", "DOS"}, ""},
    };
    for (const auto &[parameters, fault] : cases)
        EXPECT_EQ(parameters.fault(), fault);
}

TEST(OutsideConverter, GetsEachParameterAsOneArgument)
{
    const QTemporaryDir disk;
    ScriptedMessages user;
    // A shell would split or replace parts of this name, so it arrives whole only if each argument
    // is passed by itself.
    const QString folder = disk.filePath("a \"b\" $(c)");
    const QString program = folder + "/BIN/KONWERT.EXE";
    const ConverterParameters given{
        folder, folder + "/DANE.1", "3.08", "Lidvar", "DOS", {}, ConverterParameters::Archive::Dane, "Ksiega_FK", "/c"};
    EXPECT_EQ(errorOf([&] { startOutsideConverter(given); }), "Brak zbioru " + program.toStdString());

    // The result gets its final name once it is complete, so the loop below can't read half of it.
    // The file isn't executable yet, hence the message after the first start.
    replaceFile(program, "#!/bin/sh\nprintf '%s|' \"$@\" >\"$0.part\" && mv \"$0.part\" \"$0.got\"\n");
    startOutsideConverter(given);
    EXPECT_EQ(user.take(), "E Błąd wykonania \"" + program + "\". Kod: 5");

    ::chmod(qPrintable(program), 0700);
    startOutsideConverter(given);
    // Waits one minute at most, 6000 times 10 ms.
    for (int waits = 0; waits < 6000 && !pathExists(program + ".got"); ++waits)
        QThread::msleep(10);
    EXPECT_EQ(QString::fromUtf8(readFile(program + ".got")),
              QString("/M:%1|/D:%1/DANE.1|/V:3.08|/P:Lidvar|/S:DOS|/N:|/AM:DANE|/AA:|/AT:/c|/FK:|").arg(folder));
}

} // namespace
