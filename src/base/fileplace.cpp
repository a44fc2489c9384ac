/*
 * Splits a path into an open folder and a name, so that removing and renaming act on the folder
 * that was checked, even if the path changes meanwhile. freePart() decides how much of a path may
 * pass through links; openFolder() walks the rest one step at a time and refuses them. Where
 * freePart() gives 0, the path is opened in the ordinary way. Which database folder counts is
 * asked anew each time through the function set by setDatabasePlace().
 */
#include "base/fileplace.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

using Place = QString (*)();
// Set at compile time, so it can be called even while other globals are being initialised.
static constinit Place databasePlace = [] { return QString(); };

void setDatabasePlace(QString (*folder)())
{
    databasePlace = folder;
}

/// How much of a path may go through links: it leads to the database's folder, however that is spelled, or to a
/// `HeldFolder`. 0 for all.
static qsizetype freePart(const QByteArray &path)
{
    constexpr QByteArrayView held = "/proc/self/fd/";
    // For "/proc/self/fd/7/a.db" this is 15, the slash behind the number. Without such a slash the
    // result is 0.
    if (path.startsWith(held))
        return std::max<qsizetype>(path.indexOf('/', held.size()), 0);
    const QByteArray folder = QFile::encodeName(databasePlace());
    struct stat database = {}, found = {};
    if (folder.isEmpty() || ::stat(folder.constData(), &database) != 0)
        return 0;
    // Compares device and inode, not text, so a folder reached through a link is recognised. Only
    // parts before a slash are tried: the database's folder as the whole path gives 0.
    for (qsizetype end = path.indexOf('/', 1); end > 0; end = path.indexOf('/', end + 1))
        if (::stat(path.first(end).constData(), &found) == 0 && found.st_ino == database.st_ino
            && found.st_dev == database.st_dev)
            return end;
    return 0;
}

static QByteArray wholePath(const QString &path)
{
    // Cleaning removes ".." and doubled slashes, so that the split in openFolder() yields plain
    // names.
    return QFile::encodeName(QDir::cleanPath(QFileInfo(path).absoluteFilePath()));
}

bool knowsNoLinks(const QString &path)
{
    return freePart(wholePath(path)) > 0;
}

int openFolder(const QString &path, int flags)
{
    flags |= O_DIRECTORY | O_CLOEXEC;
    const QByteArray whole = wholePath(path);
    const qsizetype outside = freePart(whole);
    if (outside == 0)
        return ::open(whole.constData(), flags);
    // O_PATH is enough to go on from and needs no right to read the folder.
    int folder = ::open(whole.first(outside).constData(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    const QByteArrayList steps = whole.mid(outside + 1).split('/');
    for (qsizetype at = 0; folder >= 0 && at < steps.size(); ++at) {
        const bool isLast = at + 1 == steps.size();
        const int next =
            ::openat(folder, steps[at].constData(), (isLast ? flags : O_PATH | O_DIRECTORY | O_CLOEXEC) | O_NOFOLLOW);
        // Under O_DIRECTORY a refused link reports ENOTDIR, which becomes the usual code for
        // links. The value is kept because close() may change errno.
        const int why = errno == ENOTDIR ? ELOOP : errno;
        ::close(std::exchange(folder, next));
        errno = why;
    }
    return folder;
}

FilePlace::FilePlace(const QString &file)
{
    const qsizetype end = file.lastIndexOf(u'/');
    m_name = QFile::encodeName(file.mid(end + 1));
    // A bare name lies in "."; for "/x" the slash itself is kept as the folder.
    m_folder = openFolder(end < 0 ? "." : file.left(std::max<qsizetype>(end, 1)), O_PATH);
}

FilePlace::~FilePlace()
{
    const int why = errno; // the caller's, of what he tried there
    if (m_folder >= 0)
        ::close(m_folder);
    errno = why;
}

bool removeFile(const QString &path)
{
    const FilePlace place(path);
    // The folder is closed after this result is computed; the destructor restores errno, so the
    // caller still sees why it failed.
    return place.folder() >= 0 && ::unlinkat(place.folder(), place.name(), 0) == 0;
}

bool renameFile(const QString &from, const QString &to)
{
    const FilePlace source(from), target(to);
    return source.folder() >= 0 && target.folder() >= 0
        && ::renameat(source.folder(), source.name(), target.folder(), target.name()) == 0;
}
