/*
 * Runs the same cases against books in a folder on a disk and against books on a test server, so
 * that both must keep shared files, settings, pictures and locks by the same rules. The fixture
 * points session().databaseFolder at one of the two, and functions such as replaceSharedFile() and
 * tryLockShared() take no place as an argument but rely on the session. Another computer is played
 * by a separate ServerFiles or IniStore over the same books, or by a second temporary folder.
 */
#include "core/sharedfiles.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/layoutpictures.h"
#include "core/session.h"
#include "engine/server/serverfiles.h"
#include "support/server.h"
#include <QTemporaryDir>
#include <QThread>
#include <gmock/gmock.h>

/// Small files beside the tables of a database on a disk, and of one on a server.
class SharedFiles : public testing::TestWithParam<const char *> {
protected:
    SharedFiles()
    {
        session().databaseFolder = isOnServer ? TestServer::instance().newBooks() : folder.path();
        if (!isOnServer)
            ForceFolders(session().binFile({}));
    }
    ~SharedFiles() override
    {
        // Copied before the session is cleared, because drop() needs the name at the very end.
        const QString root = session().databaseFolder;
        session().clear();
        hasSharedFile({}); // lets the server go
        if (isOnServer)
            TestServer::instance().drop(root);
    }
    /// As another computer writes it.
    void writeElsewhere(const QString &name, const QString &key, const QString &value) const
    {
        if (!isOnServer)
            return IniStore(session().binFile(name)).write(u"Ogólne", key, value);
        // A ServerFiles of its own, apart from what the shared functions use. update() hands over
        // the present bytes and stores what comes back, so the other keys of the file survive.
        std::make_shared<ServerFiles>(session().databaseFolder)->update(name, [&](const QByteArray &before) {
            IniFile ini(before);
            ini.write(u"Ogólne", key, value);
            return ini.contents();
        });
    }

    // Initialised before the constructor's body, which already branches on it. As a QString the
    // parameter is compared by its text, not by its address.
    const bool isOnServer = QString(GetParam()) == "server";
    QTemporaryDir folder;
};
INSTANTIATE_TEST_SUITE_P(Place, SharedFiles, testing::Values("disk", "server"));

TEST_P(SharedFiles, AreKeptByNameInAnyCase)
{
    // The length is given because the data has a zero in the middle: nine written bytes and the
    // literal's own terminator make ten.
    const QByteArray picture("\x89PNG\0\r\n'\\", 10);
    replaceSharedFile("Logo.png", picture);
    replaceSharedFile("0900.mkl", "a");
    replaceSharedFile("0900_1.mkl", "b");
    // Replaces "0900.mkl" instead of adding a third file; the list below still shows the first
    // spelling.
    replaceSharedFile("0900.MKL", "c");
    appendToSharedFile("log1.txt", "ą\r\n");
    appendToSharedFile("log1.txt", "b\r\n");
    EXPECT_EQ(readSharedFile("LOGO.PNG"), picture);
    EXPECT_EQ(readSharedFile("0900.mkl"), "c");
    EXPECT_EQ(readSharedFile("log1.txt"), "ą\r\nb\r\n");
    EXPECT_THAT(sharedFiles("*.mkl"), testing::UnorderedElementsAre("0900.mkl", "0900_1.mkl"));
    deleteSharedFiles("0900*.mkl");
    deleteSharedFile("Logo.png");
    EXPECT_FALSE(hasSharedFile("logo.png"));
    EXPECT_THROW(readSharedFile("logo.png"), Error);
    EXPECT_EQ(sharedFiles("*.*"), QStringList("log1.txt"));
}

/// Other tools write there, too.
TEST_P(SharedFiles, OnAServerNoneIsListedThatFoldersWouldCallOtherwise)
{
    if (!isOnServer)
        return;
    // Just the first is a plain file name. The others have a no-break space in front, a dot at the
    // end, a folder or a dot in front, and no list may show them.
    for (const char *name : {"program.ini", "\u00A0program.ini", "program.ini.", "x/program.ini", ".program.ini"})
        replaceSharedFile(name, "a");
    EXPECT_EQ(sharedFiles("*.*"), QStringList("program.ini"));
    EXPECT_EQ(sharedFiles("*.ini"), QStringList("program.ini"));
    replaceSharedFile("0749.m\u212Al", "a"); // a Kelvin sign, which is a "k" to the server
    // Asked directly, the server shows the name with a plain "k".
    EXPECT_TRUE(std::make_shared<ServerFiles>(session().databaseFolder)->names().contains("0749.mkl"));
    // 7 + 145 + 4 = 156 characters, which must still be listed whole.
    const QString picture = "images." + QString(145, u'a') + ".png"; // as long as `addPicture` lets it be
    replaceSharedFile(picture, "a");
    EXPECT_EQ(sharedFiles("images.*"), QStringList(picture));
}

TEST_P(SharedFiles, SettingsOfTwoComputersAreAllKept)
{
    IniStore own = sharedIni("program.ini");
    own.write(u"Ogólne", u"Wersja", "3.08");
    EXPECT_EQ(own.read().readString(u"Ogólne", u"Wersja"), "3.08");
    writeElsewhere("program.ini", "Firma", "Żuk");
    // `own` read the file before the other computer wrote Firma. This write must add Miasto to the
    // present contents; putting back what `own` remembers would lose "Żuk".
    own.write(u"Ogólne", u"Miasto", "Łódź");
    EXPECT_EQ(own.read().readString(u"Ogólne", u"Firma"), "Żuk");
    writeElsewhere("Program.ini", "Firma", "Bąk");
    // Waits at most 100 times 50 ms, about five seconds. Running out of time is no failure here;
    // the check below the loop decides.
    for (int waits = 0; waits < 100 && own.read().readString(u"Ogólne", u"Firma") != "Bąk"; ++waits)
        QThread::msleep(50); // a notice is on its way
    EXPECT_EQ(own.read().readString(u"Ogólne", u"Firma"), "Bąk");
    EXPECT_EQ(own.read().readString(u"Ogólne", u"Miasto"), "Łódź");
    // B9 is "ą" in Windows-1250, so the file itself is still in that code page.
    EXPECT_TRUE(readSharedFile("program.ini").contains("B\xB9k"));
    // Cyrillic letters have no place in Windows-1250, yet they must outlast the next write of
    // `own`, which changes another key.
    writeElsewhere("program.ini", "Miasto", "ольга");
    own.write(u"Ogólne", u"Firma", "Żuk");
    const IniFile both(readSharedFile("program.ini"));
    EXPECT_EQ(both.readString(u"Ogólne", u"Miasto") + both.readString(u"Ogólne", u"Firma"), "ольгаŻuk");
}

TEST_P(SharedFiles, PicturesReachThePagesOfAllComputers)
{
    // `own` and `colleague` are the temporary folders of two computers; `of` is where the user
    // picks his pictures.
    const QTemporaryDir own, of, colleague;
    session().tempFolder = own.path();
    replaceFile(of.filePath("logo #1.png"), "logo");
    const QString name = addPicture(of.filePath("logo #1.png"));
    EXPECT_EQ(name, "logo 1.png");
    EXPECT_EQ(addPicture(of.filePath("logo #1.png")), name) << "the same one again";
    // Differs from the stored "logo 1.png" in case and in content, so it is refused; taking it
    // would change the picture under pages that already show it.
    replaceFile(of.filePath("Logo 1.png"), "another");
    EXPECT_THROW(addPicture(of.filePath("Logo 1.png")), Error);
    // The colleague's folder starts empty, so the picture can get there from the shared files
    // alone.
    session().tempFolder = colleague.path();
    EXPECT_EQ(readFile(folderOfPictures() + '/' + name), "logo");
}

TEST_P(SharedFiles, AreLockedByOneAtATime)
{
    SharedLock first = tryLockShared("log1.txt");
    const SharedLock second = tryLockShared("log2.txt");
    EXPECT_TRUE(first && second);
    // A name in other case is the same lock, and a second try fails even within one program.
    EXPECT_FALSE(tryLockShared("LOG1.txt"));
    EXPECT_THAT(heldSharedLocks("log*.txt"), testing::UnorderedElementsAre("log1.txt", "log2.txt"));
    // The lock lasts as long as its handle; letting go of one leaves the other held.
    first.reset();
    EXPECT_FALSE(isSharedLockHeld("log1.txt"));
    EXPECT_TRUE(isSharedLockHeld("log2.txt"));
    EXPECT_TRUE(tryLockShared("log1.txt"));
}

/// Nobody writes a file, and still others must not take them.
TEST_P(SharedFiles, LocksComeBackAfterARestart)
{
    if (!isOnServer)
        return;
    // Kept to the end of the test, as the lock is to come back for this handle.
    const SharedLock own = tryLockShared("log1.txt");
    ServerConnection line(ServerAddress::of(session().databaseFolder), serverLogon());
    // Ends each other connection to these books, waiting up to 5000 ms for it, and spares its own.
    // The locks go with the connections that held them.
    line.run("SELECT pg_terminate_backend(pid,5000) FROM pg_stat_activity"
             " WHERE datname=current_database() AND pid<>pg_backend_pid()");
    const auto other = std::make_shared<ServerFiles>(session().databaseFolder);
    EXPECT_FALSE(other->isLocked("log1.txt"));
    // The lock returns through keepSharedLocks(), which is called again until another connection
    // sees it, at most 100 times.
    for (int waits = 0; waits < 100 && !other->isLocked("log1.txt"); ++waits) {
        keepSharedLocks();
        QThread::msleep(50);
    }
    EXPECT_FALSE(other->tryLock("log1.txt"));
}
