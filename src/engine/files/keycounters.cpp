#include "engine/files/keycounters.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/systemreason.h"
#include "engine/files/locks.h"
#include <QScopeGuard>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>

namespace {

struct Record {
    char table[20];
    quint32 check; ///< over name and key; 0 in files of older programs
    qint64 last;

    quint32 checksum() const
    {
        quint32 sum = 2166136261U;
        const auto add = [&sum](const void *bytes, size_t count) {
            for (size_t i = 0; i < count; ++i)
                sum = (sum ^ static_cast<const unsigned char *>(bytes)[i]) * 16777619U;
        };
        add(table, sizeof table);
        add(&last, sizeof last);
        return sum | 1;
    }
    bool isSound() const { return check == checksum() || (check == 0 && last < INT_MAX); }
};
static_assert(sizeof(Record) == 32);

/// Others may have taken so many keys that no row holds yet, when the file no longer tells.
constexpr int keysUnderway = 1'000;

} // namespace

KeyCounters::~KeyCounters()
{
    if (m_file >= 0)
        ::close(m_file);
}

void KeyCounters::fail() const
{
    throw SystemError(errno == EROFS || errno == EACCES ? ErrorKind::ReadOnlyFile
                          : errno == ENOSPC             ? ErrorKind::DiskFull
                                                        : ErrorKind::FileError,
                      QStringLiteral("Nie można nadać klucza nowej pozycji: ") + m_path + QStringLiteral(" (")
                          + systemReason() + u')');
}

int KeyCounters::lock(int patience)
{
    Patience others(patience);
    for (;;) {
        struct flock range = {};
        range.l_type = F_WRLCK;
        range.l_len = m_seat; // tells whose it is
        if (::fcntl(m_file, F_OFD_SETLK, &range) == 0)
            return 0;
        if (errno != EAGAIN && errno != EACCES && errno != EINTR)
            fail();
        if (others.wait())
            continue;
        range.l_len = 1;
        if (::fcntl(m_file, F_OFD_GETLK, &range) != 0)
            fail();
        if (range.l_type != F_UNLCK)
            return int(range.l_len);
    }
}

KeyCounters::Taken KeyCounters::take(const QString &table, qint64 floor, int count, int patience)
{
    if (m_file < 0)
        m_file = openOwnFile(m_path, O_RDWR | O_CREAT);
    if (m_file < 0)
        fail();
    if (const int holder = lock(patience))
        return {0, holder};
    const auto unlock = qScopeGuard([this] {
        struct flock range = {};
        range.l_type = F_UNLCK;
        ::fcntl(m_file, F_OFD_SETLK, &range);
    });

    const QByteArray name = table.toUtf8();
    Record record = {};
    const ssize_t size = sizeof record;
    int place = placeOf(table);
    bool known = ::pread(m_file, &record, size, place * size) == size;
    if (known
        && (!record.isSound() || name != record.table)) { // it was garbled since; another program may have a new one
        m_places.clear();
        place = placeOf(table);
        known = ::pread(m_file, &record, size, place * size) == size;
    }
    if (!known) {
        record = {};
        std::strncpy(record.table, name.constData(), sizeof record.table - 1);
        record.last = m_damaged ? floor + keysUnderway : 0;
    }
    const qint64 first = std::max(record.last, floor) + 1;
    record.last = first + count - 1;
    record.check = record.checksum();
    if (::pwrite(m_file, &record, size, place * size) != size)
        fail();
    return {first, 0};
}

int KeyCounters::placeOf(const QString &table)
{
    if (const auto known = m_places.constFind(table); known != m_places.constEnd())
        return *known;
    m_places.clear();
    Record record;
    int count = 0;
    for (; ::pread(m_file, &record, sizeof record, off_t(count) * off_t(sizeof record)) == sizeof record; ++count) {
        if (record.isSound())
            m_places.insert(QString::fromUtf8(record.table, qstrnlen(record.table, sizeof record.table)), count);
        else
            m_damaged = true;
    }
    return *m_places.insert(table, m_places.value(table, count));
}
