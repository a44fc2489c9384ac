/*
 * Locks whole files through Linux open file description locks. They belong to the opened file and
 * not to the process, so two holders within one program exclude each other as well. Taking a lock
 * means opening the file and then asking for the mode through change(); closing the descriptor
 * gives it back.
 */
#include "base/filelock.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/systemreason.h"
#include <cerrno>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

static Error lockError(const QString &what)
{
    return Error(ErrorKind::FileError, what + " (" + systemReason() + ")");
}

static struct flock wholeFile(FileLock::Mode mode)
{
    // Zero start and length, counted from the beginning, cover the whole file however it grows;
    // these lock commands also require l_pid to be 0.
    struct flock request = {};
    request.l_type = mode == FileLock::Shared ? F_RDLCK : F_WRLCK;
    request.l_whence = SEEK_SET;
    return request;
}

std::optional<FileLock> FileLock::tryLock(const QString &path, Mode mode)
{
    // Opened for both, since a shared lock needs reading and an exclusive one writing.
    FileLock lock(openOwnFile(path, O_RDWR | O_CREAT));
    if (lock.m_file < 0)
        throw lockError("Błąd otwarcia zbioru: " + path);
    if (lock.change(mode))
        return lock;
    return {};
}

bool FileLock::isHeld(const QString &path)
{
    const FileLock file(openOwnFile(path, O_RDONLY));
    if (file.m_file < 0 && errno == ENOENT)
        return false;
    // An exclusive request conflicts with locks of either mode. The kernel writes the one in the
    // way into `asked`, or F_UNLCK when there is none.
    struct flock asked = wholeFile(Exclusive);
    if (file.m_file < 0 || ::fcntl(file.m_file, F_OFD_GETLK, &asked) != 0)
        throw lockError("Błąd otwarcia zbioru: " + path);
    return asked.l_type != F_UNLCK;
}

bool FileLock::change(Mode mode)
{
    const struct flock wanted = wholeFile(mode);
    if (::fcntl(m_file, F_OFD_SETLK, &wanted) == 0)
        return true;
    // These two mean that another holder is in the way; the rest are real failures.
    if (errno != EAGAIN && errno != EACCES)
        throw lockError("Nie można zablokować zbioru");
    return false;
}

FileLock FileLock::wait(const QString &path, Mode mode, std::chrono::milliseconds patience)
{
    const auto end = std::chrono::steady_clock::now() + patience;
    for (;;) {
        if (auto lock = tryLock(path, mode))
            return std::move(*lock);
        // Tested after the attempt, so even zero patience tries once.
        if (std::chrono::steady_clock::now() > end)
            throw Error(ErrorKind::FileLocked, "Zbiór jest zajęty przez inny program: " + path);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}

FileLock::~FileLock()
{
    if (m_file >= 0)
        ::close(m_file);
}
