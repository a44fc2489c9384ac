#include "maintenance/archivesigns.h"

#include "base/clock.h"
#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/files/fileconnection.h"
#include <QSet>
#include <QUuid>

static QString signsOf(const QString &folder)
{
    return folder == database().installationFolder() ? "ARCHOG" : "ARCHKS";
}

static QString placeOfSigns(const QString &folder)
{
    return database().schema(folder) + '.' + quotedName(signsOf(folder));
}

QString signArchive(const QString &folder)
{
    const QString sign = QUuid::createUuid().toString(QUuid::WithoutBraces);
    database().exec("INSERT INTO " + placeOfSigns(folder) + R"(("@I","Znak","Czas") VALUES(?1,?2,?3))",
                    {database().nextKey(folder, signsOf(folder)), sign, Clock::now()});
    return sign;
}

void putSignsInThePast(const QString &folder)
{
    database().exec("UPDATE " + placeOfSigns(folder) + R"( SET "Czas"=?1 WHERE "Czas">?1)", {Clock::now()});
}

bool knowsSign(const QString &folder, const QString &sign)
{
    return database().tableExists(folder, signsOf(folder))
        && hasRows(placeOfSigns(folder) + R"( WHERE "Znak"=?1)", {sign});
}

static QSet<QString> signsIn(const QString &archived, const QString &table)
{
    FileConnection file(archived, FileConnection::Read);
    QSet<QString> signs;
    if (!file.texts("SELECT 1 FROM pragma_table_info(?1)", table).isEmpty())
        for (const QStringList &sign : file.texts(R"(SELECT "Znak" FROM )" + table))
            signs << sign[0];
    return signs;
}

QDateTime lastSharedArchive(const QString &archived, const QString &folder)
{
    const QSet<QString> signs = signsIn(archived, signsOf(folder));
    try {
        if (!signs.isEmpty() && database().tableExists(folder, signsOf(folder)))
            for (const auto &[sign, made] : rowsOf<QString, QDateTime>(
                     R"(SELECT "Znak","Czas" FROM )" + placeOfSigns(folder) + R"( ORDER BY "@I" DESC)"))
                if (signs.contains(sign))
                    return made;
    } catch (const Error &) { // damaged
    }
    return {};
}
