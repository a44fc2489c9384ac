#include "base/errors.h"
#include "base/fileplace.h"
#include "base/files.h"
#include "base/systemreason.h"
#include <QDir>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace {

/// As the user knows it: that of a `HeldFolder` tells him nothing.
QString shown(const QString &path)
{
    const QFileInfo file(path);
    return path.startsWith("/proc/self/fd/") ? QFileInfo(file.path()).canonicalFilePath() + '/' + file.fileName()
                                             : path;
}

Error failure(const QString &what, const QString &held, int code = errno)
{
    const QString path = shown(held);
    if (code == ENOSPC || code == EDQUOT)
        return Error(ErrorKind::DiskFull, "Na dysku jest za mało miejsca (" + path + ")");
    return Error(ErrorKind::FileError, what + path + " (" + systemReason(code) + ")");
}

QByteArray encoded(const QString &path)
{
    return QFile::encodeName(path);
}

struct stat statOf(int folder)
{
    struct stat found = {};
    ::fstat(folder, &found);
    return found;
}

/// As /tmp: everybody may write there, and nobody should see what others have.
bool isPublic(const struct stat &folder)
{
    return (folder.st_mode & S_ISVTX) != 0 && (folder.st_mode & S_IWOTH) != 0;
}

/// Whether those of a group work in this folder together.
bool isShared(const struct stat &folder)
{
    return (folder.st_mode & S_IWGRP) != 0 && !isPublic(folder);
}

/// What the system takes away from a new file or folder, its users get back. Disks without rights refuse, and need
/// none.
void shareLike(const struct stat &folder, int made, mode_t rights)
{
    struct stat own = {};
    if (!isShared(folder) || ::fstat(made, &own) != 0)
        return;
    if (own.st_gid != folder.st_gid && ::fchown(made, uid_t(-1), folder.st_gid) != 0)
        rights &= ~mode_t(070); // it would be open to another group
    ::fchmod(made, rights | (own.st_mode & S_ISGID));
}

/// The rights of a folder that hold for a file in it.
mode_t rightsIn(const struct stat &folder)
{
    return (isPublic(folder) ? 0 : folder.st_mode & 0666) | 0600;
}

int create(const FilePlace &place, int flags, FileAccess access)
{
    if (place.folder() < 0)
        return -1;
    const struct stat folder = statOf(place.folder());
    const bool onlyOwner = access == FileAccess::OnlyOwner;
    const mode_t rights = onlyOwner ? 0600 : rightsIn(folder);
    const int file = ::openat(place.folder(), place.name(), flags | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, rights);
    if (file >= 0 && !onlyOwner)
        shareLike(folder, file, rights);
    return file;
}

} // namespace

int openOwnFile(const QString &path, int flags)
{
    const FilePlace place(path);
    while (place.folder() >= 0) {
        // A pipe would be waited for, hence O_NONBLOCK.
        const int file =
            ::openat(place.folder(), place.name(), (flags & ~O_CREAT) | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (file >= 0) {
            struct stat found;
            if (::fstat(file, &found) == 0 && S_ISREG(found.st_mode))
                return file;
            ::close(file);
            errno = EINVAL;
            return -1;
        }
        if (errno != ENOENT || (flags & O_CREAT) == 0)
            return -1;
        const int made = create(place, flags, FileAccess::LikeFolder);
        if (made >= 0 || errno != EEXIST) // else another program was quicker
            return made;
    }
    return -1;
}

void openOwnFile(QFile &file, QIODevice::OpenMode mode)
{
    const QString path = file.fileName(); // which an open one by number no longer knows
    const bool writes = (mode & QIODevice::WriteOnly) != 0;
    const bool reads = (mode & QIODevice::ReadOnly) != 0;
    const int opened =
        openOwnFile(path,
                    (writes ? O_CREAT : 0)
                        | (writes && reads ? O_RDWR
                               : writes    ? O_WRONLY
                                           : O_RDONLY)
                        | (mode & QIODevice::Append ? O_APPEND : 0) | (mode & QIODevice::Truncate ? O_TRUNC : 0));
    if (opened < 0 || !file.open(opened, mode, QFileDevice::AutoCloseHandle))
        throw failure("Błąd otwarcia zbioru: ", path);
}

QByteArray readOwnFile(const QString &path)
{
    QFile file(findPath(path));
    openOwnFile(file, QIODevice::ReadOnly);
    const QByteArray contents = file.readAll();
    if (file.error() != QFile::NoError)
        throw Error(ErrorKind::FileError,
                    "Błąd odczytu zbioru: " + path + " (" + systemReason(file.errorString()) + ")");
    return contents;
}

// --- NewFile

NewFile::NewFile(const QString &path, FileAccess access) : m_place(path)
{
    const QFileInfo place(path);
    if (place.isDir() && !place.isSymLink())
        throw failure("Błąd zapisu zbioru: ", path, EISDIR);
    int file = -1;
    do
        m_draft = place.path() + QString("/.lidvar-%1.new").arg(QRandomGenerator::system()->generate64(), 0, 36);
    while ((file = create(FilePlace(m_draft), O_RDWR, access)) < 0 && errno == EEXIST);
    if (file < 0)
        throw failure("Błąd zapisu zbioru: ", path);
    const FilePlace held(path);
    if (struct stat former; access == FileAccess::LikeFolder && !isShared(statOf(held.folder()))
        && ::fstatat(held.folder(), held.name(), &former, AT_SYMLINK_NOFOLLOW) == 0 && S_ISREG(former.st_mode))
        ::fchmod(file, former.st_mode & 0777);
    open(file, QIODevice::ReadWrite | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle);
}

NewFile::~NewFile()
{
    if (!m_draft.isEmpty())
        removeFile(m_draft);
}

void NewFile::put(QByteArrayView bytes)
{
    if (write(bytes.data(), bytes.size()) != bytes.size())
        throw failure("Błąd zapisu zbioru: ", m_place);
}

void NewFile::takePlace()
{
    if (::fsync(handle()) != 0 || !renameFile(m_draft, m_place))
        throw failure("Błąd zapisu zbioru: ", m_place);
    m_draft.clear();
    close();
}

// --- Folders

void ForceFolders(const QString &folder)
{
    const QString path = QDir::cleanPath(findPath(folder));
    if (path.isEmpty() || QFileInfo(path).isDir())
        return;
    ForceFolders(QFileInfo(path).path());
    const FilePlace place(path);
    const struct stat above = statOf(place.folder());
    const mode_t rights = (isPublic(above) ? 0 : above.st_mode & 0777) | 0700;
    if (::mkdirat(place.folder(), place.name(), rights) != 0 && !(errno == EEXIST && QFileInfo(path).isDir()))
        throw Error(ErrorKind::FileError, "Błąd utworzenia katalogu (" + folder + ")");
    if (const int made = ::openat(place.folder(), place.name(), O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC); made >= 0) {
        shareLike(above, made, rights);
        ::close(made);
    }
}

HeldFolder::HeldFolder(const QString &root) : m_folder(openFolder(root, 0))
{
    if (m_folder < 0)
        throw failure("Błąd otwarcia katalogu: ", root);
}

HeldFolder::HeldFolder(const QString &root, const QString &below, Missing missing) : HeldFolder(root)
{
    for (const QString &name : below.split(u'/', Qt::SkipEmptyParts)) {
        if (missing == Make)
            ForceFolders(entry(name));
        const int next = ::openat(m_folder, encoded(name).constData(), O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
        if (next < 0)
            throw failure("Błąd otwarcia katalogu: ", root + '/' + below, errno == ENOTDIR ? ELOOP : errno);
        ::close(std::exchange(m_folder, next));
    }
}

HeldFolder HeldFolder::around(const QString &file)
{
    const QString folder = QFileInfo(file).path();
    if (folder.startsWith("/proc/self/fd/"))
        return HeldFolder(folder);
    const FilePlace place(folder);
    const int found =
        place.folder() < 0 ? -1 : ::openat(place.folder(), place.name(), O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (found < 0)
        throw failure("Błąd otwarcia katalogu: ", folder, errno == ENOTDIR ? ELOOP : errno);
    const auto closed = qScopeGuard([=] { ::close(found); });
    return HeldFolder("/proc/self/fd/" + QString::number(found));
}

HeldFolder::~HeldFolder()
{
    ::close(m_folder);
}

QString HeldFolder::entry(const QString &name) const
{
    return "/proc/self/fd/" + QString::number(m_folder) + '/' + name;
}

void HeldFolder::remove(const QString &name) const
{
    std::error_code failed;
    std::filesystem::remove_all(entry(name).toStdString(), failed);
    if (failed)
        throw failure("Nie można skasować zbioru ", name, failed.value());
}

void HeldFolder::flush() const
{
    if (::fsync(m_folder) != 0 && errno != EINVAL) // some shares can't for folders
        throw failure("Błąd zapisu zbioru: ", QFileInfo(entry({})).canonicalFilePath());
}
