#include "base/system.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/text.h"
#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>
#include <QSysInfo>

QString machineId()
{
    return QString::fromLatin1(QSysInfo::machineUniqueId());
}

QString ComputerNameUpper()
{
    return QSysInfo::machineHostName().toUpper();
}

QString programVersionAndDate()
{
    const QFileInfo program(QCoreApplication::applicationFilePath());
    return QCoreApplication::applicationVersion() + ' ' + formatDateTime(program.lastModified());
}

int CompareVersions(const QString &a, const QString &b)
{
    for (int part = 0; part < 4; ++part) {
        const int x = DigitsOnly(a.section(u'.', part, part)).toInt();
        const int y = DigitsOnly(b.section(u'.', part, part)).toInt();
        if (x != y)
            return x > y ? 1 : -1;
    }
    return 0;
}

/// A default route: destination and mask are 0 in the kernel's table.
static bool hasDefaultRoute(const QString &table, int destination, const QByteArray &anywhere)
{
    QFile file(table);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    for (const QByteArray &line : file.readAll().split('\n')) {
        const QList<QByteArray> fields = line.simplified().split(' ');
        if (fields.value(destination) == anywhere && fields.first() != "lo" && fields.last() != "lo")
            return true;
    }
    return false;
}

bool IsInternetConnected()
{
    return hasDefaultRoute("/proc/net/route", 1, "00000000")
        || hasDefaultRoute("/proc/net/ipv6_route", 0, QByteArray(32, '0'));
}

void RequireInternet()
{
    if (!IsInternetConnected())
        throw Error("Brak dostępu do internetu");
}
