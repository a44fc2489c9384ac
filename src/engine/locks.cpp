#include "engine/locks.h"

#include "base/errors.h"
#include "base/files.h"
#include "engine/catalogue.h"
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

static constexpr int seatsAtMost = 250;
static constexpr int nameSize = 64;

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
    if (errno == EROFS || errno == EACCES) // nobody can write there, so nobody needs a lock
        return false;
    throw Error(ErrorKind::FileError,
                QStringLiteral("Nie można użyć pliku ") + m_path + QStringLiteral(": ")
                    + QString::fromLocal8Bit(std::strerror(errno)));
}

static struct flock rangeOf(qint64 subject, int length, short type)
{
    struct flock range = {};
    range.l_type = type;
    range.l_whence = SEEK_SET;
    range.l_start = subject;
    range.l_len = length;
    return range;
}

int LockFile::lock(qint64 subject, Mode mode)
{
    if (!open())
        return 0;
    for (;;) {
        struct flock range = rangeOf(subject, m_seat, mode == Exclusive ? F_WRLCK : F_RDLCK);
        if (::fcntl(m_file, F_OFD_SETLK, &range) == 0)
            return 0;
        if (errno == EINTR)
            continue;
        if (errno != EAGAIN && errno != EACCES)
            throw Error(ErrorKind::FileError,
                        QStringLiteral("Nie można zablokować pliku ") + m_path + QStringLiteral(": ")
                            + QString::fromLocal8Bit(std::strerror(errno)));
        if (const int seat = holder(subject, mode)) // else it was let go meanwhile
            return seat;
    }
}

int LockFile::holder(qint64 subject, Mode mode)
{
    if (!open())
        return 0;
    struct flock range = rangeOf(subject, 1, mode == Exclusive ? F_WRLCK : F_RDLCK);
    if (::fcntl(m_file, F_OFD_GETLK, &range) != 0 || range.l_type == F_UNLCK)
        return 0;
    return int(range.l_len);
}

void LockFile::unlock(qint64 subject)
{
    if (m_file < 0)
        return;
    struct flock range = rangeOf(subject, m_seat, F_UNLCK);
    ::fcntl(m_file, F_OFD_SETLK, &range);
}

/// 23 bits of the name, 32 of the row's key (the table as a whole has 0, which no row has), 8 for the length.
qint64 LockFile::table(const QString &name)
{
    quint32 hash = 2166136261U;
    for (const char c : tableNameOf(name).toUtf8())
        hash = (hash ^ quint8(c)) * 16777619U;
    return qint64((hash ^ hash >> 23) & 0x7FFFFF) << 40;
}

// --- Seats

Seats::Seats(const QString &path) : m_path(path)
{
    m_file = openOwnFile(path, O_RDWR | O_CREAT);
    if (m_file < 0) {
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
    setName({});
}

Seats::~Seats()
{
    if (m_file >= 0)
        ::close(m_file);
}

void Seats::setName(const QString &name)
{
    QByteArray text = name.toUtf8().left(nameSize - 1).leftJustified(nameSize, '\0');
    if (m_file >= 0 && ::pwrite(m_file, text.constData(), nameSize, off_t(m_own) * nameSize) != nameSize)
        throw Error(ErrorKind::FileError, QStringLiteral("Nie można zapisać pliku ") + m_path);
}

QString Seats::name(int seat) const
{
    char text[nameSize] = {};
    if (m_file < 0 || ::pread(m_file, text, nameSize - 1, off_t(seat) * nameSize) <= 0)
        return {};
    return QString::fromUtf8(text);
}

QStringList Seats::others() const
{
    QStringList names;
    for (int seat = 1; seat <= seatsAtMost && m_file >= 0; ++seat) {
        struct flock range = rangeOf(qint64(seat) * nameSize, 1, F_WRLCK);
        if (::fcntl(m_file, F_OFD_GETLK, &range) == 0 && range.l_type != F_UNLCK)
            names.append(name(seat));
    }
    return names;
}
