#include "core/sessionlog.h"

#include "base/clock.h"
#include "base/codepages.h"
#include "base/formats.h"
#include "base/polish.h"
#include "base/system.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include <QElapsedTimer>
#include <QRegularExpression>
#include <QSysInfo>

namespace {

struct SessionLog {
    QString name;
    SharedLock lock; ///< held from logon to the end of the session
};
std::optional<SessionLog> sessionLog;

struct DiagLog {
    QString name;
    QElapsedTimer sinceLast;
};
std::optional<DiagLog> diagLog;

QString logFile(int user)
{
    return "log" + QString::number(user) + ".txt";
}

void append(const QString &log, const QString &text)
{
    try {
        appendToSharedFile(log, encodeWin1250(text));
    } catch (const Error &) { // a log that can't be written stops nobody from working
    }
}

/// What others can bring into a log must not make lines of its own there.
QString oneLine(QString text)
{
    static const QRegularExpression breaks("[\\r\\n]+");
    return text.replace(breaks, " ");
}

QString label(const char *name, const QString &value)
{
    return QString(name).rightJustified(10) + ": " + oneLine(value) + "\r\n";
}

QString yesNo(bool value)
{
    return value ? "Tak" : "Nie";
}

QString header(const char *kind)
{
    QString text =
        QString("------------ %1 ").arg(kind).leftJustified(31, u'-') + ' ' + formatDateTime(Clock::now()) + "\r\n";
    if (qstrcmp(kind, "STARTED") == 0)
        text += label("OS", QSysInfo::prettyProductName() + ' ' + QSysInfo::kernelVersion())
            + label("Version", programVersionAndDate());
    if (!session().activeWindow.isEmpty())
        text += label("ActiveForm", session().activeWindow);
    return text;
}

void writeEntry(const char *kind, const QString &lines = {})
{
    if (!session().databaseFolder.isEmpty())
        append(sessionLog ? sessionLog->name : "log.txt", header(kind) + lines);
}

} // namespace

void OpenSessionLog()
{
    CloseSessionLog();
    if (session().databaseFolder.isEmpty())
        return;
    try {
        const QString log = logFile(CurrentUserNumber());
        auto lock = tryLockShared(log);
        if (!lock)
            return; // another running copy has it
        if (!hasSharedFile(log)) {
            const QString user = PolishUpperCase(session().user().name);
            append(log, (user.isEmpty() ? "ADMINISTRATOR" : oneLine(user)) + "\r\n");
        }
        sessionLog.emplace(SessionLog{log, std::move(lock)});
        writeEntry("STARTED");
    } catch (const Error &) { // a log that can't be had stops nobody from working
    }
}

bool ownsSessionLog()
{
    return sessionLog.has_value();
}

void CloseSessionLog()
{
    if (sessionLog)
        writeEntry("STOPPED");
    sessionLog.reset();
}

void LogException(const QString &original, const QString &polish, bool terminate, bool raiseAgain)
{
    writeEntry("EXCEPTION",
               label("Original", original) + label("Polish", polish) + label("Terminate", yesNo(terminate))
                   + label("RaiseAgain", yesNo(raiseAgain)));
}

void LogErrorMsg(const QString &message)
{
    writeEntry("ERRORMSG", label("Msg", message));
}

bool IsUserSessionLogInUse(int user)
{
    try {
        return isSharedLockHeld(logFile(user));
    } catch (const Error &) {
        return true; // not to be opened at all: take no chances
    }
}

bool IsAnySessionLogInUse()
{
    return !heldSharedLocks("log*.txt").isEmpty();
}

void OpenDiagLog()
{
    if (!session().diagnostics || session().databaseFolder.isEmpty())
        return;
    diagLog.emplace(DiagLog{"diag" + QString::number(CurrentUserNumber()) + ".txt", {}});
    diagLog->sinceLast.start();
    WriteDiagLog("Otwarcie pliku" + QString(90, u'*'));
}

void WriteDiagLog(const QString &text)
{
    if (diagLog)
        append(diagLog->name, QString::number(diagLog->sinceLast.restart()) + " - " + oneLine(text) + "\r\n");
}

void CloseDiagLog()
{
    diagLog.reset();
}

bool NeedsDatabaseVerification(const Error &error)
{
    const QString text = PolishUpperCase(error.message);
    if (!error.isSystemText || text.contains("INSUFFICIENT MEMORY FOR THIS OPERATION"))
        return false;
    for (const char *sign : {"TABLE", "OUT OF DATE", "FIELD", "INVALID DIRECTORY", "RECORD/KEY DELETED", "PDOXUSRS.NET",
                             "CORRUPT FILE - OTHER THAN HEADER"})
        if (text.contains(sign))
            return true;
    return text.contains("INDEX") && !text.contains("LIST INDEX");
}
