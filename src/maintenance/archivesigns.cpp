#include "maintenance/archivesigns.h"

#include "base/clock.h"
#include "base/errors.h"
#include "core/opendatabase.h"
#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/files/fileconnection.h"
#include "maintenance/firmcard.h"
#include <QTemporaryDir>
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

QDateTime lastSharedArchive(const QString &archived, const QString &folder)
{
    const QTemporaryDir copy; // of a server's tables
    const QString typed = folder == database().installationFolder() ? "OWNERS" : "KSIEGA";
    try {
        FileConnection file(archived);
        file.exec("ATTACH '" + tablesAsFile(folder, copy.filePath("obecne.db")).replace("'", "''") + "' AS present");
        const QString latest = R"(SELECT p."%1" FROM present.%2 p JOIN main.%2 USING(%3) ORDER BY p."%4" DESC LIMIT 1)";
        // Early versions left no signs. There it is the last document, or owner, that both have.
        const QList<QStringList> shared = file.texts(latest.arg("Czas", signsOf(folder), R"("Znak")", "@I"))
            + file.texts(latest.arg("@F7DataCzas", typed, R"("@I","@F7DataCzas")", "@F7DataCzas"));
        return QDateTime::fromString(shared.value(0).value(0), Qt::ISODate);
    } catch (const Error &) { // damaged
        return {};
    }
}
