#include "core/sharedfiles.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/folders.h"
#include "core/session.h"

static QString pathOf(const QString &name)
{
    if (session().databaseFolder.isEmpty())
        return {};
    const QString folder = session().databaseFolder + "/BIN";
    if (QFileInfo(folder).isSymLink()) // exchanged while we work: it would lead to private files
        throw Error(ErrorKind::FileError, "Katalog bazy danych nie może być dowiązaniem: " + folder);
    return findPath(folder + '/' + name);
}

static QString lockOf(const QString &name)
{
    return pathOf(name + ".lock");
}

bool hasSharedFile(const QString &name)
{
    return !sharedFileOnDisk(name).isEmpty();
}

QStringList sharedFiles(const QString &mask)
{
    QStringList names;
    for (const QFileInfo &file : filesMatching(pathOf(mask)))
        names << file.fileName();
    return names;
}

QByteArray readSharedFile(const QString &name)
{
    return readOwnFile(pathOf(name));
}

void replaceSharedFile(const QString &name, QByteArrayView contents)
{
    replaceFile(pathOf(name), contents);
}

void appendToSharedFile(const QString &name, QByteArrayView contents)
{
    QFile file(pathOf(name)); // opened each time: it may have been cleared away
    openOwnFile(file, QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered);
    file.write(contents.data(), contents.size());
}

void deleteSharedFile(const QString &name)
{
    DeleteFileOrRaise(pathOf(name));
}

void deleteSharedFiles(const QString &mask)
{
    DeleteFilesByMask(pathOf(mask));
}

IniStore sharedIni(const QString &name)
{
    return IniStore(pathOf(name));
}

std::optional<FileLock> tryLockShared(const QString &name)
{
    return FileLock::tryLock(lockOf(name));
}

bool isSharedLockHeld(const QString &name)
{
    return FileLock::isHeld(lockOf(name));
}

QStringList heldSharedLocks(const QString &mask)
{
    QStringList held;
    for (const QFileInfo &file : filesMatching(lockOf(mask))) {
        try {
            if (!FileLock::isHeld(file.filePath()))
                continue;
        } catch (const Error &) { // take no chances
        }
        held << file.completeBaseName();
    }
    return held;
}

QString sharedFileOnDisk(const QString &name)
{
    const QString path = pathOf(name);
    return !path.isEmpty() && pathExists(path) ? path : QString();
}
