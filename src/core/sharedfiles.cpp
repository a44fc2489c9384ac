#include "core/sharedfiles.h"

#include "base/errors.h"
#include "base/filelock.h"
#include "base/files.h"
#include "base/folders.h"
#include "core/layoutpictures.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "engine/foldertables.h"
#include "engine/server/serverfiles.h"
#include "engine/server/serverlogins.h"
#include <QDir>
#include <QStandardPaths>

/// Those of the open database, when it lies on a server: read and written in the name of who works there now. Locks
/// that the one before has taken keep his line until he lets them go.
static ServerFiles *onServer()
{
    static std::shared_ptr<ServerFiles> files;
    static QString root;
    static QString user;
    if (root != session().databaseFolder || (files && user != serverUser())) {
        files.reset();
        root.clear();
        if (isServerPlace(session().databaseFolder))
            files = std::make_shared<ServerFiles>(session().databaseFolder);
        root = session().databaseFolder;
        user = serverUser();
    }
    return files.get();
}

static const bool iniFilesAsked = [] {
    setIniPlace([]() -> IniPlace * { return onServer(); });
    return true;
}();

bool isDatabaseOnServer()
{
    return isServerPlace(isDatabaseOpen() ? database().root() : session().databaseFolder);
}

QString folderForFiles()
{
    if (!isDatabaseOnServer())
        return session().databaseFolder;
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return pathExists(documents) ? documents : QDir::homePath();
}

static QString pathOf(const QString &name)
{
    if (session().databaseFolder.isEmpty())
        return {};
    if (isServerPlace(session().databaseFolder))
        return session().binFile(name);
    return findPath(session().binFile(name));
}

static QString lockOf(const QString &name)
{
    return pathOf(name + ".lock");
}

bool hasSharedFile(const QString &name)
{
    return onServer() ? onServer()->has(name) : !sharedFileOnDisk(name).isEmpty();
}

static bool hasSafeName(const QString &name)
{
    const QString own = isPictureOfLayouts(name) ? name.section(u'.', 1) : name; // the rest is its place
    return own == safeFileName(own);
}

QStringList sharedFiles(const QString &mask)
{
    QStringList names;
    if (onServer()) {
        for (const QString &name : onServer()->names())
            if ((mask == "*.*" || QDir::match(mask, name)) && hasSafeName(name))
                names << name;
        return names;
    }
    for (const QFileInfo &file : filesMatching(pathOf(mask)))
        names << file.fileName();
    return names;
}

QByteArray readSharedFile(const QString &name)
{
    if (!onServer())
        return readOwnFile(pathOf(name));
    if (!onServer()->has(name))
        throw Error(ErrorKind::FileError, "Nie można odczytać pliku " + session().binFile(name));
    return onServer()->contents(name);
}

void replaceSharedFile(const QString &name, QByteArrayView contents)
{
    if (onServer())
        onServer()->update(name, [&](const QByteArray &) { return contents.toByteArray(); });
    else
        replaceFile(pathOf(name), contents);
}

void appendToSharedFile(const QString &name, QByteArrayView contents)
{
    if (onServer())
        return onServer()->append(name, contents);
    QFile file(pathOf(name)); // opened each time: it may have been cleared away
    openOwnFile(file, QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered);
    file.write(contents.data(), contents.size());
}

void deleteSharedFile(const QString &name)
{
    if (onServer())
        onServer()->remove(name);
    else
        DeleteFileOrRaise(pathOf(name));
}

void deleteSharedFiles(const QString &mask)
{
    if (!onServer())
        return DeleteFilesByMask(pathOf(mask));
    for (const QString &name : sharedFiles(mask))
        onServer()->remove(name);
}

IniStore sharedIni(const QString &name)
{
    return IniStore(pathOf(name));
}

SharedLock tryLockShared(const QString &name)
{
    if (onServer())
        return onServer()->tryLock(name);
    auto lock = FileLock::tryLock(lockOf(name));
    return lock ? std::make_shared<FileLock>(std::move(*lock)) : SharedLock();
}

bool isSharedLockHeld(const QString &name)
{
    return onServer() ? onServer()->isLocked(name) : FileLock::isHeld(lockOf(name));
}

void keepSharedLocks()
{
    if (onServer())
        onServer()->hearOthers();
}

QStringList heldSharedLocks(const QString &mask)
{
    QStringList held;
    if (onServer()) {
        for (const QString &name : sharedFiles(mask + ".lock"))
            if (const QString locked = name.chopped(qsizetype(qstrlen(".lock"))); onServer()->isLocked(locked))
                held << locked;
        return held;
    }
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
    if (onServer()) {
        if (session().tempFolder.isEmpty() || !onServer()->has(name))
            return {};
        const QString copy = session().tempFolder + '/' + name;
        replaceFile(copy, onServer()->contents(name), FileAccess::OnlyOwner);
        return copy;
    }
    const QString path = pathOf(name);
    return !path.isEmpty() && pathExists(path) ? path : QString();
}
