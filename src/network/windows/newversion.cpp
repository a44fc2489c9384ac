#include "network/windows/newversion.h"

#include "base/clock.h"
#include "base/system.h"
#include "core/messages.h"
#include "core/settings.h"
#include "network/windows/onlineservice.h"
#include "network/windows/releasenotes.h"
#include <QCoreApplication>
#include <QFileInfo>
#include <QRegularExpression>

ProgramRelease ProgramRelease::fromLine(const QString &line)
{
    static const QRegularExpression form(
        R"(^\s*([\d.]+) z dnia (\d\d)[-.](\d\d)[-.](\d{4})(?: godz\.(\d\d):(\d\d)(?::(\d\d))?)?)");
    const auto match = form.match(line);
    if (!match.hasMatch())
        return {};
    const auto number = [&](int part) { return match.captured(part).toInt(); };
    return {match.captured(0).trimmed(), match.captured(1),
            QDateTime(QDate(number(4), number(3), number(2)), QTime(number(5), number(6), number(7)))};
}

ProgramRelease ProgramRelease::newestOf(const QByteArray &file)
{
    ProgramRelease newest;
    for (const QString &line : QString::fromUtf8(file).split(u'\n'))
        if (const ProgramRelease one = fromLine(line); one.isNewerThan(newest.version, newest.date))
            newest = one;
    return newest;
}

bool ProgramRelease::isNewerThan(const QString &otherVersion, const QDateTime &otherDate) const
{
    const int order = version.isEmpty() ? -1 : CompareVersions(version, otherVersion);
    return order > 0 || (order == 0 && date > otherDate);
}

/// On the service's server.
static QString addressOf(const QString &file)
{
    return QString("https://%1/Service/%2/%3/%4")
        .arg(serviceHost(), QCoreApplication::applicationName(), QCoreApplication::applicationVersion().left(3), file);
}

/// What is new in it can be missing.
static void showRelease(const ProgramRelease &release, bool isNewer)
{
    download(addressOf("opis.html"), [=](const QByteArray &page, const QString &) {
        ReleaseNotes(QCoreApplication::applicationVersion(), release.text, isNewer, page).exec();
    });
}

/// `asked`: the user waits for an answer, whatever it is.
static void fetchNewestVersion(bool asked)
{
    download(addressOf("ver.txt"), [=](const QByteArray &file, const QString &fault) {
        if (!fault.isEmpty())
            return InfoMsg("Nie można sprawdzić aktualizacji.\r\n(" + fault + ")");
        const auto release = ProgramRelease::newestOf(file);
        const bool isNewer = release.isNewerThan(QCoreApplication::applicationVersion(),
                                                 QFileInfo(QCoreApplication::applicationFilePath()).lastModified());
        if (asked)
            showRelease(release, isNewer);
        else if (isNewer)
            InfoMsg("Jest już dostępna nowa wersja:\r- programu: " + release.text);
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

void showNewestVersion()
{
    serviceHost();
    RequireInternet();
    fetchNewestVersion(true);
}
