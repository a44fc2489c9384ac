/*
 * Checks that the program's own files are not reached through links planted in a shared folder,
 * that a pipe is refused instead of waited for, and that new files and folders take their
 * permissions from the folder they are in. The fixture sets the links and a known umask before
 * each test, and puts the old umask back after it.
 */
#include "base/errors.h"
#include "base/filelock.h"
#include "base/filelog.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/inistore.h"
#include <QDir>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <sys/stat.h>

namespace {

/// A folder of the program in which a colleague put links to a file of its user.
class OwnFiles : public testing::Test {
protected:
    OwnFiles()
    {
        replaceFile(secret, "[s]\r\nkey=secret\r\n");
        ForceFolders(folder);
        QFile::link(secret, planted);
        QFile::link(home.path(), folder + "/TEMP");
        umask(022);
    }
    ~OwnFiles() override { umask(m_umask); }

    // When stat fails, the zeroed structure gives mode 0, which matches none of the expected
    // modes.
    static int modeOf(const QString &path)
    {
        struct stat info = {};
        ::stat(path.toUtf8().constData(), &info);
        return int(info.st_mode & 0777);
    }

    // Members are initialized in the order of declaration, so both folders have to stand before
    // the paths made from them.
    QTemporaryDir home;
    QTemporaryDir office;
    const QString secret = home.filePath("secret.ini");
    const QString folder = office.filePath("BIN");
    const QString planted = folder + "/user1.ini";

private:
    // umask() sets the new mask and returns the old one, which the destructor needs.
    mode_t m_umask = umask(022);
};

} // namespace

TEST_F(OwnFiles, AreNeverReadOrWrittenThroughALink)
{
    EXPECT_THROW(readOwnFile(planted), Error);
    EXPECT_THROW(IniStore(planted).read(), Error);
    EXPECT_THROW(IniStore(planted).write(u"s", u"a", 1), Error) << "it would bring the secret into the folder";
    EXPECT_THROW(FileLock::tryLock(planted), Error);
    EXPECT_THROW(TFileLog(planted).WriteLine("x"), Error);
    // The link matches the mask, and still isn't listed.
    EXPECT_EQ(filesMatching(folder + "/*.ini").size(), 0);
    EXPECT_THROW(HeldFolder(folder, "TEMP"), Error);
    // On a link this removes the link itself; the user's folder behind it keeps its files, as the
    // secret read below shows.
    DeleteFolderTree(folder + "/TEMP");
    EXPECT_FALSE(QFileInfo(folder + "/TEMP").isSymLink());
    EXPECT_EQ(readFile(secret), "[s]\r\nkey=secret\r\n");

    replaceFile(planted, "new");
    EXPECT_EQ(readFile(secret) + readFile(planted), "[s]\r\nkey=secret\r\nnew") << "the link is gone";
}

TEST_F(OwnFiles, ArePlainFiles)
{
    const QString pipe = folder + "/log.txt";
    // Opening a pipe for reading blocks until somebody opens it for writing.
    ASSERT_EQ(::mkfifo(pipe.toUtf8().constData(), 0600), 0);
    EXPECT_THROW(readOwnFile(pipe), Error) << "it would wait for ever";
}

/// Whatever the system takes away from new files, those who share a folder share what is in it; and nobody else does.
TEST_F(OwnFiles, AreSharedAsTheirFolderIs)
{
    const struct {
        // With umask 022 a plain creation would give 0644 in a 0770 folder, where 0660 is
        // expected. In 01777, a folder open to everybody, new files are private.
        int folder, file, inner;
    } cases[]{{0770, 0660, 0770}, {0775, 0664, 0775}, {0700, 0600, 0700}, {0755, 0644, 0755}, {01777, 0600, 0700}};
    for (const auto &[mode, file, inner] : cases) {
        const QString shared = office.filePath(QString::number(mode, 8));
        QDir().mkdir(shared);
        // chmod is needed because mkdir applies the umask.
        ASSERT_EQ(::chmod(shared.toUtf8().constData(), mode_t(mode)), 0);
        replaceFile(shared + "/a.ini", "x");
        // The second write goes over an existing file, and must end with the same mode as the
        // first.
        replaceFile(shared + "/a.ini", "y");
        FileLock::tryLock(shared + "/lock");
        // Two levels are made at once, so the inner one shows whether the mode is passed down.
        ForceFolders(shared + "/DANE.1/ARCHIWUM");
        EXPECT_EQ(modeOf(shared + "/a.ini"), file) << std::oct << mode;
        EXPECT_EQ(modeOf(shared + "/lock"), file) << std::oct << mode;
        EXPECT_EQ(modeOf(shared + "/DANE.1/ARCHIWUM"), inner) << std::oct << mode;
    }
}

TEST_F(OwnFiles, LeaveNothingOfAFileThatWasNotFinished)
{
    replaceFile(folder + "/a.ini", "old");
    {
        // The file is destroyed half written, without being finished. Hidden files are listed
        // below so that a leftover under a temporary name would show up.
        NewFile file(folder + "/a.ini");
        file.put("half");
    }
    EXPECT_EQ(QDir(folder).entryList(QDir::Files | QDir::Hidden | QDir::NoSymLinks), QStringList("a.ini"));
    EXPECT_EQ(readFile(folder + "/a.ini"), "old");
}
