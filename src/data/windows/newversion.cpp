#include "data/windows/newversion.h"

#include "base/clock.h"
#include "base/system.h"
#include "core/messages.h"
#include "core/settings.h"
#include "data/windows/onlineservice.h"
#include <QCoreApplication>
#include <QFileInfo>
#include <QRegularExpression>

ProgramRelease ProgramRelease::fromLine(const QString &line)
{
    static const QRegularExpression form(
        R"(^\s*([\d.]+) z dnia (\d\d)-(\d\d)-(\d{4})(?: godz\.(\d\d):(\d\d)(?::(\d\d))?)?)");
    const auto match = form.match(line);
    if (!match.hasMatch())
        return {};
    const auto number = [&](int part) { return match.captured(part).toInt(); };
    return {match.captured(0).trimmed(), match.captured(1),
            QDateTime(QDate(number(4), number(3), number(2)), QTime(number(5), number(6), number(7)))};
}

bool ProgramRelease::isNewerThan(const QString &otherVersion, const QDateTime &otherDate) const
{
    const int order = version.isEmpty() ? -1 : CompareVersions(version, otherVersion);
    return order > 0 || (order == 0 && date > otherDate);
}

/// `asked`: the user waits for an answer, whatever it is.
static void fetchNewestVersion(bool asked)
{
    const QString version = QCoreApplication::applicationVersion();
    const QString address = QString("https://%1/Service/%2/%3/ver.txt")
                                .arg(ServiceHost(), QCoreApplication::applicationName(), version.left(3));
    download(address, [=](const QByteArray &file, const QString &fault) {
        if (!fault.isEmpty())
            return InfoMsg("Nie można sprawdzić aktualizacji.\r\n(" + fault + ")");
        const auto release = ProgramRelease::fromLine(QString::fromUtf8(file.left(file.indexOf('\n'))));
        if (release.isNewerThan(version, QFileInfo(QCoreApplication::applicationFilePath()).lastModified()))
            InfoMsg("Jest już dostępna nowa wersja:\r- programu: " + release.text);
        else if (asked)
            InfoMsg("Używasz najnowszej wersji programu.");
    });
}

void CheckForUpdates()
{
    const QDate today = Clock::today();
    if (!isServiceSetUp() || !IniReadBool(u"FTP", u"NewVersion", 1, true)
        || today <= IniReadDate(u"FTP", u"NewVersionChecked", 1, today.addDays(-1)) || !IsInternetConnected())
        return;
    IniWriteDate(u"FTP", u"NewVersionChecked", 1, today);
    fetchNewestVersion(false);
}

void ShowNewestVersion()
{
    ServiceHost();
    RequireInternet();
    fetchNewestVersion(true);
}
