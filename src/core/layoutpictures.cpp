#include "core/layoutpictures.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/folders.h"
#include "core/session.h"
#include "core/sharedfiles.h"
#include <QDir>

static const QString prefix = "images.";

QString folderOfPictures()
{
    if (session().databaseFolder.isEmpty())
        return {};
    const bool isShared = isDatabaseOnServer();
    if (isShared && session().tempFolder.isEmpty())
        return {};
    const QString folder = isShared ? session().tempFolder + "/images" : findPath(session().databaseFolder + "/images");
    try {
        for (const QString &name : sharedFiles(prefix + '*')) {
            const QString file = folder + '/' + safeFileName(name.mid(prefix.size()));
            const QByteArray contents = readSharedFile(name);
            if (!pathExists(file) || readOwnFile(file) != contents)
                replaceFile(file, contents);
            if (!isShared)
                deleteSharedFile(name);
        }
    } catch (const Error &) { // a page is printed also while the server can't be asked
    }
    return folder;
}

QString addPicture(const QString &file)
{
    const QString name = safeFileName(QFileInfo(file).fileName().remove(u'#')); // which begins a tag
    const QByteArray contents = readFile(file);
    const QString known = findPath(folderOfPictures() + '/' + name);
    if (pathExists(known) && readOwnFile(known) != contents)
        throw Error("Makiety mają już inny obrazek o nazwie " + name + ".\r\nZmień nazwę pliku i wybierz go ponownie.");
    if (isDatabaseOnServer())
        replaceSharedFile(prefix + name, contents);
    else
        replaceFile(known, contents);
    return name;
}

bool isPictureOfLayouts(const QString &sharedName)
{
    return sharedName.startsWith(prefix, Qt::CaseInsensitive);
}

QFileInfoList picturesOnDisk()
{
    return isDatabaseOnServer() ? QFileInfoList()
                                : QDir(folderOfPictures()).entryInfoList(QDir::Files | QDir::NoSymLinks);
}

QString sharedNameOf(const QFileInfo &picture)
{
    return prefix + safeFileName(picture.fileName());
}
