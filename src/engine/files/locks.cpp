#include "engine/files/locks.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/systemreason.h"
#include <cerrno>
#include <ctime>
#include <fcntl.h>
#include <unistd.h>

static constexpr int seatsAtMost = 250;
static constexpr int nameSize = 64;
static constexpr int abandoned = 0; ///< nobody's place; marked when a process ended without clearing its own
static constexpr char nobodyYet[] = "?"; ///< a place that is taken before its user is known

bool Patience::wait()
{
    const qint64 waited = m_since.elapsed();
    return wait(waited > 40 ? 200 : waited > 15 ? 500 : 1'000);
}

bool Patience::wait(int microseconds)
{
    if (m_since.hasExpired(m_milliseconds))
        return false;
    const timespec time{0, microseconds * 1'000L};
    ::nanosleep(&time, nullptr);
    return true;
}

/// Nobody needs a lock where nobody can write. But who may write to the tables and not here would work without any.
static void checkNobodyWrites(const QString &path)
{
    const QString tables = path.section(u'/', 0, -2) + QStringLiteral("/lidvar.db");
    if (::eaccess(tables.toUtf8().constData(), W_OK) == 0)
        throw Error(
            ErrorKind::FileError,
            QStringLiteral("Nie masz prawa zapisu do pliku ") + path
                + QStringLiteral(", bez którego nie można bezpiecznie pracować z innymi. Poproś administratora o "
                                 "prawo zapisu do całego katalogu bazy danych."));
}

// --- LockFile

LockFile::~LockFile()
{
    if (m_file >= 0)
        ::close(m_file);
}

bool LockFile::open()
{
    if (m_file >= 0)
        return true;
    m_file = openOwnFile(m_path, O_RDWR | O_CREAT);
    if (m_file >= 0)
        return true;
    if (errno == EROFS || errno == EACCES) {
        checkNobodyWrites(m_path);
        return false;
    }
    throw Error(ErrorKind::FileError,
                QStringLiteral("Nie można użyć pliku ") + m_path + QStringLiteral(": ") + systemReason());
}

static struct flock rangeOf(qint64 subject, qint64 length, short type)
{
    struct flock range = {};
    range.l_type = type;
    range.l_whence = SEEK_SET;
    range.l_start = subject;
    range.l_len = length;
    return range;
}

bool LockFile::tryLock(qint64 subject, Mode mode)
{
    return tryLockRange(subject, m_seat, mode);
}

bool LockFile::tryLockUpTo(qint64 first, qint64 last)
{
    return tryLockRange(first, last - first + m_seat, Exclusive);
}

bool LockFile::tryLockRange(qint64 begin, qint64 length, Mode mode)
{
    if (!open())
        return true;
    struct flock range = rangeOf(begin, length, mode == Exclusive ? F_WRLCK : F_RDLCK);
    while (::fcntl(m_file, F_OFD_SETLK, &range) != 0) {
        if (errno == EAGAIN || errno == EACCES)
            return false;
        if (errno != EINTR)
            throw Error(ErrorKind::FileError,
                        QStringLiteral("Nie można zablokować pliku ") + m_path + QStringLiteral(": ") + systemReason());
    }
    return true;
}

int LockFile::lock(qint64 subject, Mode mode)
{
    while (!tryLock(subject, mode))
        if (const int seat = holder(subject, mode)) // else it was let go meanwhile
            return seat;
    return 0;
}

int LockFile::holder(qint64 subject, Mode mode)
{
    return seatOf(takenWithin(subject, subject + 1, mode));
}

QHash<qint64, int> LockFile::holders(const QList<qint64> &subjects)
{
    QHash<qint64, int> held;
    if (subjects.isEmpty())
        return held;
    const auto [first, last] = std::ranges::minmax(subjects);
    if (takenWithin(first, last + 1) == 0)
        return held;
    for (const qint64 subject : subjects)
        if (const int seat = holder(subject))
            held.insert(subject, seat);
    return held;
}

qint64 LockFile::takenWithin(qint64 first, qint64 end, Mode mode)
{
    if (!open())
        return 0;
    struct flock range = rangeOf(first, end - first, mode == Exclusive ? F_WRLCK : F_RDLCK);
    if (::fcntl(m_file, F_OFD_GETLK, &range) != 0)
        throw Error(ErrorKind::FileError,
                    QStringLiteral("Ten katalog nie zna blokad: ") + m_path + QStringLiteral(": ") + systemReason());
    return range.l_type == F_UNLCK ? 0 : range.l_start + range.l_len;
}

void LockFile::unlock(qint64 subject)
{
    unlockUpTo(subject, subject);
}

void LockFile::unlockUpTo(qint64 first, qint64 last)
{
    if (m_file < 0)
        return;
    struct flock range = rangeOf(first, last - first + m_seat, F_UNLCK);
    ::fcntl(m_file, F_OFD_SETLK, &range);
}

// --- Seats

Seats::Seats(const QString &path) : m_path(path)
{
    m_file = openOwnFile(path, O_RDWR | O_CREAT);
    if (m_file < 0) {
        checkNobodyWrites(path);
        m_own = 1; // a database that can only be read
        return;
    }
    for (int seat = 1; seat <= seatsAtMost && m_own == 0; ++seat) {
        struct flock range = rangeOf(qint64(seat) * nameSize, 1, F_WRLCK);
        if (::fcntl(m_file, F_OFD_SETLK, &range) == 0)
            m_own = seat;
    }
    if (m_own == 0)
        throw Error(ErrorKind::FileLocked, QStringLiteral("Zbyt wielu użytkowników korzysta z bazy danych."));
    if (isMarked(names(), m_own))
        mark(abandoned, "!");
    setName({});
}

Seats::~Seats()
{
    if (m_file < 0)
        return;
    mark(m_own, {});
    ::close(m_file);
}

/// What stands at all places.
QByteArray Seats::names() const
{
    QByteArray all((seatsAtMost + 1) * nameSize, '\0');
    all.resize(std::max<ssize_t>(0, m_file < 0 ? 0 : ::pread(m_file, all.data(), size_t(all.size()), 0)));
    return all.leftJustified((seatsAtMost + 1) * nameSize, '\0');
}

bool Seats::isMarked(const QByteArray &names, int seat)
{
    return names[seat * nameSize] != 0;
}

QString Seats::nameIn(const QByteArray &names, int seat)
{
    const QString name = QString::fromUtf8(names.constData() + seat * nameSize);
    return name == QLatin1String(nobodyYet) ? QString() : name;
}

bool Seats::isTaken(int seat) const
{
    struct flock range = rangeOf(qint64(seat) * nameSize, 1, F_WRLCK);
    return ::fcntl(m_file, F_OFD_GETLK, &range) == 0 && range.l_type != F_UNLCK;
}

bool Seats::mark(int seat, const QByteArray &name) const
{
    const QByteArray text = name.left(nameSize - 1).leftJustified(nameSize, '\0');
    return ::pwrite(m_file, text.constData(), nameSize, off_t(seat) * nameSize) == nameSize;
}

void Seats::setName(const QString &name)
{
    if (m_file < 0)
        return;
    if (!mark(m_own, name.isEmpty() ? QByteArray(nobodyYet) : name.toUtf8()))
        throw Error(ErrorKind::FileError, QStringLiteral("Nie można zapisać pliku ") + m_path);
}

QString Seats::name(int seat) const
{
    return nameIn(names(), seat);
}

QStringList Seats::others() const
{
    QStringList found;
    const QByteArray all = names();
    for (int seat = 1; seat <= seatsAtMost && m_file >= 0; ++seat)
        if (seat != m_own && isMarked(all, seat) && isTaken(seat))
            found.append(nameIn(all, seat));
    return found;
}

bool Seats::wasAbandoned()
{
    const QByteArray all = names();
    for (int seat = 1; seat <= seatsAtMost && m_file >= 0; ++seat) {
        if (seat == m_own || !isMarked(all, seat) || isTaken(seat))
            continue;
        mark(abandoned, "!");
        mark(seat, {});
    }
    return isMarked(names(), abandoned);
}

void Seats::settleAbandoned()
{
    mark(abandoned, {});
}
