#include "maintenance/replaceddata.h"

#include "base/clock.h"
#include "base/files.h"
#include "base/folders.h"
#include "core/exceptions.h"
#include "core/opendatabase.h"
#include "core/requiredvalues.h"
#include "core/sharedfiles.h"
#include "engine/firmfolder.h"
#include "firms/firmfiles.h"
#include "maintenance/archiving.h"
#include "maintenance/standingarchive.h"
#include <QDir>

static const QString replacedData = "Lidvar-zastapione-";

QString archiveOfReplaced()
{
    QString file;
    for (QDateTime time = Clock::now(); file.isEmpty() || pathExists(file); time = time.addSecs(1))
        file = folderForFiles() + '/' + replacedData + time.toString("yyyy-MM-dd-HHmmss") + ".spx";
    return file;
}

bool isArchiveOfReplaced(const QString &file)
{
    return QFileInfo(file).fileName().startsWith(replacedData);
}

/// An archive goes when others hold later data of all that is in it. One that can't be read may be the only one.
static void removeOldest(const QDir &folder, const QString &inUse)
{
    constexpr int most = 10;
    QHash<QString, int> later; ///< how many hold that part
    for (const QFileInfo &old :
         folder.entryInfoList({replacedData + "*.spx"}, QDir::Files, QDir::Name | QDir::Reversed)) {
        const QList<ArchiveInfo::Part> parts = infoOfArchive(old.filePath()).parts;
        bool stays = parts.isEmpty() || old == QFileInfo(inUse);
        for (const ArchiveInfo::Part &part : parts)
            if (++later[part.text()] <= most)
                stays = true;
        if (!stays)
            DeleteFileOrRaise(old.filePath());
    }
}

void keepReplaced(const QString &file, const QList<int> &firms, const QString &inUse)
{
    Archiving copy{.file = file, .description = {"Dane zastąpione przez dane z archiwum"}, .isNoted = false};
    const auto failure = [&](const QList<ArchiveInfo::Part> &parts) {
        copy.parts = parts;
        try {
            if (!parts.isEmpty())
                copy.run();
            return QString();
        } catch (const Error &error) {
            return "\r\n" + reasonOf(error);
        }
    };
    QList<ArchiveInfo::Part> parts, sound;
    for (const int firm : firms)
        if (firm == 0 || hasTables(database(), folderOfFirm(firm))) // else lost: the archive brings them back
            parts.append(
                {firm, database().value(R"(SELECT "Nazwa" FROM bin."FIRM" WHERE "@I"=?1)", {firm}).toString()});
    if (!failure(parts).isEmpty()) { // damaged data may be what is to be replaced: the others stay
        QString lost;
        for (const ArchiveInfo::Part &part : parts)
            if (const QString reason = failure({part}); reason.isEmpty())
                sound << part;
            else
                lost += "\r\n\r\n" + part.text() + ':' + reason;
        lost += failure(sound);
        if (!lost.isEmpty())
            goOnOnlyIfConfirmed("Obecnych danych nie udało się zachować." + lost + "\r\n\r\nZastąpić je mimo to?");
    }
    removeOldest(QFileInfo(file).dir(), inUse);
}

void keepReplaced(const QString &file)
{
    QList<int> firms{0};
    for (const QString &folder : firmFolders())
        firms << firmOfFolder(folder);
    keepReplaced(file, firms);
}
