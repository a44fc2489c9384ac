#include "engine/keycounters.h"

#include "base/errors.h"
#include "base/files.h"
#include <QScopeGuard>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

namespace {

struct Record {
    char table[24];
    qint64 last;
};

} // namespace

KeyCounters::KeyCounters(const QString &file) : m_path(file)
{
}

KeyCounters::~KeyCounters()
{
    if (m_file >= 0)
        ::close(m_file);
}

qint64 KeyCounters::take(const QString &table, qint64 floor, int count)
{
    const auto fail = [&] {
        throw SystemError(errno == EROFS || errno == EACCES ? ErrorKind::ReadOnlyFile
                              : errno == ENOSPC             ? ErrorKind::DiskFull
                                                            : ErrorKind::FileError,
                          QStringLiteral("Nie można nadać klucza nowej pozycji: ") + m_path + QStringLiteral(" (")
                              + QString::fromLocal8Bit(std::strerror(errno)) + u')');
    };
    if (m_file < 0)
        m_file = openOwnFile(m_path, O_RDWR | O_CREAT);
    if (m_file < 0)
        fail();

    struct flock lock = {};
    lock.l_type = F_WRLCK;
    while (::fcntl(m_file, F_OFD_SETLKW, &lock) != 0)
        if (errno != EINTR)
            fail();
    const auto unlock = qScopeGuard([&] {
        lock.l_type = F_UNLCK;
        ::fcntl(m_file, F_OFD_SETLK, &lock);
    });

    const int place = placeOf(table);
    Record record = {};
    const ssize_t size = sizeof record;
    if (::pread(m_file, &record, size, place * size) != size) {
        record = {};
        std::strncpy(record.table, table.toUtf8().constData(), sizeof record.table - 1);
    }
    const qint64 first = std::max(record.last, floor) + 1;
    record.last = first + count - 1;
    if (::pwrite(m_file, &record, size, place * size) != size)
        fail();
    return first;
}

int KeyCounters::placeOf(const QString &table)
{
    if (const auto known = m_places.constFind(table); known != m_places.constEnd())
        return *known;
    m_places.clear();
    Record record;
    int count = 0;
    for (; ::pread(m_file, &record, sizeof record, off_t(count) * off_t(sizeof record)) == sizeof record; ++count) {
        record.table[sizeof record.table - 1] = 0;
        m_places.insert(QString::fromUtf8(record.table), count);
    }
    return *m_places.insert(table, m_places.value(table, count));
}
