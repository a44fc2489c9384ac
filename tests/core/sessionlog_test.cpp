#include "base/clock.h"
#include "base/codepages.h"
#include "base/filelock.h"
#include "base/files.h"
#include "core/sessionlog.h"
#include "support/infolder.h"
#include "support/scripted_messages.h"

class SessionLog : public InFolder {
protected:
    SessionLog()
    {
        ForceFolders(session().binFile({}));
        Clock::set(QDateTime(QDate(2024, 5, 10), QTime(8, 0)));
    }
    ~SessionLog() override
    {
        CloseSessionLog();
        Clock::set({});
    }
    QString text(const QString &name) { return decodeWin1250(readFile(session().binFile(name))); }
};

TEST_F(SessionLog, TellsWhoIsWorkingAndWhatHappened)
{
    EXPECT_FALSE(IsAnySessionLogInUse());
    OpenSessionLog();
    EXPECT_TRUE(IsUserSessionLogInUse(3) && IsAnySessionLogInUse());
    EXPECT_FALSE(IsUserSessionLogInUse(4));
    session().activeWindow = "KsiegaF";
    ScriptedMessages user;
    ErrorMsg("źle");
    ErrorMsg("nie do dziennika", false);
    CloseSessionLog();
    EXPECT_FALSE(IsUserSessionLogInUse(3));

    const QString log = text("log3.txt");
    EXPECT_TRUE(log.startsWith("ŁUCJA\r\n------------ STARTED ---------- 10-05-2024 08:00:00\r\n        OS: "))
        << log.toStdString();
    EXPECT_TRUE(
        log.endsWith("------------ ERRORMSG --------- 10-05-2024 08:00:00\r\nActiveForm: KsiegaF\r\n       Msg: źle\r\n"
                     "------------ STOPPED ---------- 10-05-2024 08:00:00\r\nActiveForm: KsiegaF\r\n"))
        << log.toStdString();
}

TEST_F(SessionLog, ASecondCopyWritesToTheCommonLog)
{
    const auto otherCopy = FileLock::tryLock(session().binFile("log3.txt.lock"));
    OpenSessionLog();
    LogException("Key violation", "Taka pozycja już istnieje", false, false);
    EXPECT_FALSE(pathExists(session().binFile("log3.txt")));
    EXPECT_TRUE(text("log.txt").endsWith(
        "  Original: Key violation\r\n    Polish: Taka pozycja już istnieje\r\n Terminate: Nie\r\n"
        "RaiseAgain: Nie\r\n"));
}

/// A colleague who may write in the folder must not have the program write lines of his into a file of its user.
TEST_F(SessionLog, NeverLeavesItsOwnFileAndLine)
{
    const QString keys = folder.filePath("authorized_keys");
    replaceFile(keys, "");
    ASSERT_TRUE(QFile::link(keys, session().binFile("log3.txt")));
    OpenSessionLog();
    LogErrorMsg("\r\nssh-ed25519 AAAA\n");
    CloseSessionLog();
    EXPECT_EQ(readFile(keys), "");

    QFile::remove(session().binFile("log3.txt"));
    OpenSessionLog();
    LogErrorMsg("Brak firmy\r\nssh-ed25519 AAAA\n");
    EXPECT_TRUE(text("log3.txt").endsWith("       Msg: Brak firmy ssh-ed25519 AAAA \r\n"));
}

TEST_F(SessionLog, TimingsOnlyInDiagnosticsMode)
{
    OpenDiagLog();
    WriteDiagLog("x");
    EXPECT_FALSE(pathExists(session().binFile("diag3.txt")));
    session().diagnostics = true;
    OpenDiagLog();
    WriteDiagLog("Close tblKsiega");
    CloseDiagLog();
    EXPECT_TRUE(text("diag3.txt").endsWith(" - Close tblKsiega\r\n"));
}

TEST(NeedsDatabaseVerification, KnowsDamagedTables)
{
    const auto needed = [](const char *text) {
        return NeedsDatabaseVerification(SystemError(ErrorKind::General, text));
    };
    EXPECT_TRUE(needed("Index is out of date") && needed("Corrupt table"));
    EXPECT_FALSE(needed("List index out of bounds"));
    EXPECT_FALSE(needed("Insufficient memory for this operation. Table: x"));
    EXPECT_FALSE(NeedsDatabaseVerification(Error("Kontrahent FIELD SERVICE już istnieje")));
}
