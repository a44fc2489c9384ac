#include "engine/files/journal.h"

#include "engine/files/locks.h"
#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <fcntl.h>
#include <sqlite3.h>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

/// SQLite's files as they are, and the methods of its journals and databases.
sqlite3_vfs *plain = nullptr;
const sqlite3_io_methods *plainJournal = nullptr;
const sqlite3_io_methods *plainDatabase = nullptr;

bool onNetwork = false; ///< see `Journals::makeFor`
bool syncLater = false;
std::vector<std::string> unsynced; ///< journals whose last sync waits

/// Says how much of a journal is whole. Two of them are written in turn, so that one always holds.
struct Seal {
    uint64_t length;
    uint64_t checksum;
};

/// The first sector of a journal: SQLite's own head, which is zero where no transaction runs, and ours.
struct Head {
    char sqlite[28];
    char mark[8];
    char unused[28];
    Seal seals[2];
    char rest[416];
};
static_assert(sizeof(Head) == 512);
constexpr char ourMark[] = "Lidvar 1";
constexpr size_t writtenAtOnce = 1 << 16; ///< SQLite's files take less than 128 KB

/// FNV-1a over 64 bits.
class Checksum {
public:
    void add(const char *bytes, size_t count)
    {
        for (size_t i = 0; i < count; ++i)
            m_sum = (m_sum ^ static_cast<unsigned char>(bytes[i])) * 0x100000001B3;
    }
    uint64_t sum() const { return m_sum; }

private:
    uint64_t m_sum = 0xCBF29CE484222325;
};

class Journal;

/// What we know of an open file. It stands behind SQLite's own part of it.
struct Known {
    Journal *journal; ///< of a database: the one that it has now
    bool durable; ///< of a database: its commits wait for the disk
    time_t lockedAt; ///< a database: when what is read now, or was read last, began to hold
    bool isRead; ///< a database: now
    bool wasReadLong; ///< a database: for so long that the lock may have been lost
    bool isReadOnly; ///< a database: this user can't write to it
    ino_t log; ///< of a database: its write-ahead log, 0
    const char *name; ///< of a database: the path by which it was opened
};
Known &known(sqlite3_file *file)
{
    return *reinterpret_cast<Known *>(reinterpret_cast<char *>(file) + plain->szOsFile);
}

/// One open journal file.
class Journal {
public:
    Journal(sqlite3_file *file, const char *name, sqlite3_file *database)
        : m_file(file), m_name(name), m_database(database)
    {
        if (m_database)
            known(m_database).journal = this;
    }
    ~Journal()
    {
        if (m_database && known(m_database).journal == this)
            known(m_database).journal = nullptr;
    }

    int write(const char *bytes, int count, sqlite3_int64 place)
    {
        if (place == 0 && count <= int(sizeof m_head.sqlite)) { // the transaction has ended
            m_length = 0;
            m_waiting.clear();
            m_left = asItStands;
            m_cleared = !m_sealedAgain;
            return plainJournal->xWrite(m_file, bytes, count, 0);
        }
        if (place == 0) {
            begin(bytes, count);
            return SQLITE_OK;
        }
        const sqlite3_int64 stored = m_length - sqlite3_int64(m_waiting.size());
        if (m_length == 0 || place < stored)
            return SQLITE_IOERR_WRITE; // SQLite only adds to it, or repeats what it couldn't write
        m_waiting.resize(size_t(place - stored));
        m_waiting.append(bytes, size_t(count));
        m_length = place + count;
        return m_waiting.size() < writtenAtOnce ? SQLITE_OK : store();
    }

    int read(char *bytes, int count, sqlite3_int64 place)
    {
        if (m_length == 0) {
            if (leftLength() != 0)
                return plainJournal->xRead(m_file, bytes, count, place);
            std::memset(bytes, 0, size_t(count));
            return SQLITE_IOERR_SHORT_READ;
        }
        if (const int result = store())
            return result;
        if (place + count > sqlite3_int64(sizeof m_head))
            return plainJournal->xRead(m_file, bytes, count, place);
        std::memcpy(bytes, reinterpret_cast<const char *>(&m_head) + place, size_t(count));
        return SQLITE_OK;
    }

    int size(sqlite3_int64 *size)
    {
        *size = m_length > 0 ? m_length : leftLength();
        return *size < 0 ? plainJournal->xFileSize(m_file, size) : SQLITE_OK;
    }

    int truncate(sqlite3_int64 size)
    {
        if (size == 0)
            m_length = 0;
        return m_length == 0 || size > m_length ? plainJournal->xTruncate(m_file, size) : SQLITE_OK;
    }

    int sync(int flags)
    {
        m_kept = m_length > 0;
        if (m_length > 0)
            return seal();
        if (!syncLater || !m_cleared || onNetwork)
            return plainJournal->xSync(m_file, flags);
        unsynced.emplace_back(m_name);
        return SQLITE_OK;
    }

    /// Before the database changes. SQLite only writes pages whose old contents it has synced here, so what came since
    /// needs no wait for each page that a large transaction writes early. Told not to sync, it leaves that to us.
    int coverWrite() { return m_kept ? SQLITE_OK : seal(); }

    /// Makes sure that all of it is in the file.
    int seal()
    {
        if (m_length == m_sealed || m_length == 0)
            return SQLITE_OK;
        int result = store();
        m_sealedAgain = m_sealed > 0;
        if (result == SQLITE_OK && m_sealedAgain) // the database changed already: a seal must not come before the rest
            result = syncFile();
        m_head.seals[m_next] = {uint64_t(m_length), m_checksum.sum()};
        m_next = 1 - m_next;
        if (result == SQLITE_OK)
            result = plainJournal->xWrite(m_file, &m_head, sizeof m_head, 0);
        if (result == SQLITE_OK)
            result = syncFile();
        if (result == SQLITE_OK)
            m_sealed = m_length;
        return result;
    }

private:
    void begin(const char *head, int count)
    {
        m_head = {};
        std::memcpy(&m_head, head, std::min(size_t(count), sizeof m_head));
        std::memcpy(m_head.mark, ourMark, sizeof m_head.mark);
        m_checksum = {};
        m_checksum.add(m_head.sqlite, sizeof m_head.sqlite);
        m_length = sizeof m_head;
        m_cleared = false;
        m_kept = false;
        m_sealed = 0;
        m_sealedAgain = false;
        m_next = 0;
        m_waiting.clear();
    }

    int store()
    {
        if (m_waiting.empty())
            return SQLITE_OK;
        const sqlite3_int64 place = m_length - sqlite3_int64(m_waiting.size());
        const int result = plainJournal->xWrite(m_file, m_waiting.data(), int(m_waiting.size()), place);
        if (result == SQLITE_OK) {
            m_checksum.add(m_waiting.data(), m_waiting.size());
            m_waiting.clear();
        }
        return result;
    }

    int syncFile()
    {
        return m_database && !known(m_database).durable ? SQLITE_OK : plainJournal->xSync(m_file, SQLITE_SYNC_NORMAL);
    }

    /// How much a process that died has left to take back.
    sqlite3_int64 leftLength()
    {
        if (m_left != unknown)
            return m_left;
        // Where reading fails, SQLite meets that too, and leaves the journal for a better time.
        Head head = {};
        if (plainJournal->xRead(m_file, &head, sizeof head, 0) != SQLITE_OK || head.sqlite[0] == 0
            || std::memcmp(head.mark, ourMark, sizeof head.mark) != 0)
            return m_left = asItStands;
        m_left = 0;
        Checksum checksum;
        checksum.add(head.sqlite, sizeof head.sqlite);
        std::vector<char> bytes(1 << 16);
        uint64_t place = sizeof head;
        std::sort(std::begin(head.seals), std::end(head.seals),
                  [](const Seal &a, const Seal &b) { return a.length < b.length; });
        for (const Seal &seal : head.seals) {
            while (place < seal.length) {
                const size_t count = std::min(seal.length - place, uint64_t(bytes.size()));
                const int result = plainJournal->xRead(m_file, bytes.data(), int(count), sqlite3_int64(place));
                if (result != SQLITE_OK) // cut short, or unreadable
                    return result == SQLITE_IOERR_SHORT_READ ? m_left : m_left = asItStands;
                checksum.add(bytes.data(), count);
                place += count;
            }
            if (seal.length > 0 && seal.checksum == checksum.sum())
                m_left = sqlite3_int64(seal.length);
        }
        return m_left;
    }

    static constexpr sqlite3_int64 unknown = -2;
    static constexpr sqlite3_int64 asItStands = -1; ///< the file is empty, or SQLite itself wrote it

    sqlite3_file *m_file;
    const char *m_name;
    sqlite3_file *m_database;

    // The transaction that runs
    Head m_head = {};
    sqlite3_int64 m_length = 0; ///< 0: there is none
    std::string m_waiting; ///< the end of it, which is not in the file yet
    Checksum m_checksum; ///< of what is
    sqlite3_int64 m_sealed = 0; ///< how much may be taken back
    int m_next = 0; ///< place of the next seal
    bool m_sealedAgain = false; ///< its first seal would take back only a part
    bool m_cleared = false; ///< the last one has ended here, and its clear head may wait for the disk
    bool m_kept = false; ///< SQLite syncs it itself

    sqlite3_int64 m_left = unknown; ///< see `leftLength`
};

Journal *&journalOf(sqlite3_file *file)
{
    return known(file).journal;
}

const sqlite3_io_methods *journalMethods()
{
    static sqlite3_io_methods methods = [] {
        sqlite3_io_methods changed = *plainJournal;
        changed.xClose = [](sqlite3_file *file) {
            delete std::exchange(journalOf(file), nullptr);
            return plainJournal->xClose(file);
        };
        changed.xRead = [](sqlite3_file *file, void *bytes, int count, sqlite3_int64 place) {
            return journalOf(file)->read(static_cast<char *>(bytes), count, place);
        };
        changed.xWrite = [](sqlite3_file *file, const void *bytes, int count, sqlite3_int64 place) {
            return journalOf(file)->write(static_cast<const char *>(bytes), count, place);
        };
        changed.xTruncate = [](sqlite3_file *file, sqlite3_int64 size) { return journalOf(file)->truncate(size); };
        changed.xSync = [](sqlite3_file *file, int flags) { return journalOf(file)->sync(flags); };
        changed.xFileSize = [](sqlite3_file *file, sqlite3_int64 *size) { return journalOf(file)->size(size); };
        return changed;
    }();
    return &methods;
}

int sealJournalOf(sqlite3_file *database)
{
    Journal *journal = journalOf(database);
    return journal ? journal->seal() : SQLITE_OK;
}

const sqlite3_io_methods *databaseMethods()
{
    static sqlite3_io_methods methods = [] {
        sqlite3_io_methods changed = *plainDatabase;
        changed.xLock = [](sqlite3_file *file, int lock) {
            if (lock == SQLITE_LOCK_SHARED) {
                known(file).lockedAt = timeOfLock();
                known(file).isRead = true;
            }
            const int result = lock == SQLITE_LOCK_EXCLUSIVE ? sealJournalOf(file) : SQLITE_OK; // while others read
            return result == SQLITE_OK ? plainDatabase->xLock(file, lock) : result;
        };
        changed.xUnlock = [](sqlite3_file *file, int lock) {
            if (lock == SQLITE_LOCK_NONE && std::exchange(known(file).isRead, false))
                known(file).wasReadLong = mayBeLost(known(file).lockedAt);
            return plainDatabase->xUnlock(file, lock);
        };
        changed.xRead = [](sqlite3_file *file, void *bytes, int count, sqlite3_int64 place) {
            const int result = plainDatabase->xRead(file, bytes, count, place);
            // Who can't write can't make a log either, and needs none while there is none: he reads as if the file had
            // a rollback journal, and keeps out whoever would end a log meanwhile.
            constexpr int howWritten = 18;
            if (known(file).isReadOnly && place == 0 && count > howWritten + 1)
                std::memset(static_cast<char *>(bytes) + howWritten, 1, 2);
            return result;
        };
        changed.xWrite = [](sqlite3_file *file, const void *bytes, int count, sqlite3_int64 place) {
            Journal *journal = journalOf(file);
            const int result = journal ? journal->coverWrite() : SQLITE_OK;
            return result == SQLITE_OK ? plainDatabase->xWrite(file, bytes, count, place) : result;
        };
        changed.xTruncate = [](sqlite3_file *file, sqlite3_int64 size) {
            const int result = sealJournalOf(file);
            return result == SQLITE_OK ? plainDatabase->xTruncate(file, size) : result;
        };
        // SQLite would delete the log's index by the path that the first of our connections had, which can be another
        // file's by now: see `HeldFolder::entry`.
        changed.xShmUnmap = [](sqlite3_file *file, int isLast) {
            const int result = plainDatabase->xShmUnmap(file, 0);
            if (isLast)
                ::unlink((known(file).name + std::string("-shm")).c_str());
            return result;
        };
        changed.xDeviceCharacteristics = [](sqlite3_file *file) { // the checksum holds what this promises
            return plainDatabase->xDeviceCharacteristics(file) | SQLITE_IOCAP_SAFE_APPEND;
        };
        return changed;
    }();
    return &methods;
}

/// A journal, a log or its index belongs to the group that has the database: others of it couldn't open one that stays
/// with its maker's own group.
void shareWithUsersOf(const std::string &name, int made)
{
    struct stat database = {};
    struct stat own = {};
    const size_t end = name.rfind('-');
    if (end != std::string::npos && ::stat(name.substr(0, end).c_str(), &database) == 0 && ::fstat(made, &own) == 0
        && own.st_gid != database.st_gid && ::fchown(made, uid_t(-1), database.st_gid) != 0)
        return; // he isn't of that group: the rights that all have must do
}

/// SQLite tells nobody which file it has opened.
int openedLast = -1;

/// A pipe would be waited for, and anybody who may write in the folder can have put one there.
int openUnlessPipe(const char *name, int flags, int mode = 0)
{
    const int file = ::open(name, flags | O_NONBLOCK, mode);
    struct stat found = {};
    if (file < 0 || ::fstat(file, &found) != 0 || !S_ISFIFO(found.st_mode))
        return file;
    ::close(file);
    errno = EINVAL;
    return -1;
}

int openNoted(const char *name, int flags, int mode)
{
    const std::string_view file(name);
    const bool standsAside = file.ends_with("-journal") || file.ends_with("-wal") || file.ends_with("-shm");
    openedLast = openUnlessPipe(name, standsAside ? flags | O_NOFOLLOW : flags, mode);
    if (openedLast >= 0 && standsAside && flags & O_CREAT)
        shareWithUsersOf(name, openedLast);
    return openedLast;
}

/// What a computer was writing when it was cut off from the server still arrives when it is back, except in a file on
/// which it held a lock that it has lost since. So whoever writes a journal holds one, which keeps nobody out. Else he
/// would overwrite another one's journal, or take back what others stored meanwhile.
int holdJournal(int journal, sqlite3_file *database)
{
    struct flock range = {};
    range.l_type = F_RDLCK;
    range.l_whence = SEEK_SET;
    range.l_len = 1;
    if (::fcntl(journal, F_OFD_SETLK, &range) != 0)
        return SQLITE_IOERR_LOCK;
    // The locks on the database may have gone already. Only who writes is told: the first bytes are always the same.
    sqlite3_int64 size = 0;
    if (!database || !mayBeLost(known(database).lockedAt)
        || (plainDatabase->xFileSize(database, &size) == SQLITE_OK && size == 0))
        return SQLITE_OK;
    constexpr char first[] = "SQLite format 3";
    const int result = plainDatabase->xWrite(database, first, sizeof first, 0);
    return result == SQLITE_OK ? plainDatabase->xSync(database, SQLITE_SYNC_NORMAL) : result;
}

int openFile(sqlite3_vfs *, const char *name, sqlite3_file *file, int flags, int *outFlags)
{
    // Once a transaction is taken back, SQLite opens what its journal names as the common one of several databases, and
    // deletes it. We never write to two at once, and a journal that somebody sent can name any file of its user. Only
    // this opening of the database fails; the next one finds nothing left to take back.
    if (flags & SQLITE_OPEN_SUPER_JOURNAL)
        return SQLITE_CANTOPEN;
    // Whoever makes a journal waits until its name is on the disk too: once is enough.
    int result = SQLITE_CANTOPEN;
    if (flags & SQLITE_OPEN_MAIN_JOURNAL && flags & SQLITE_OPEN_CREATE && ::access(name, F_OK) == 0)
        result = plain->xOpen(plain, name, file, flags & ~SQLITE_OPEN_CREATE, outFlags);
    if (result != SQLITE_OK)
        result = plain->xOpen(plain, name, file, flags, outFlags);
    if (struct stat log = {}; result == SQLITE_OK && flags & SQLITE_OPEN_WAL && ::fstat(openedLast, &log) == 0)
        known(sqlite3_database_file_object(name)).log = log.st_ino;
    if (result != SQLITE_OK || !file->pMethods || !(flags & (SQLITE_OPEN_MAIN_DB | SQLITE_OPEN_MAIN_JOURNAL)))
        return result;
    if (flags & SQLITE_OPEN_MAIN_DB) {
        plainDatabase = file->pMethods;
        known(file) = {nullptr, true, 0, false, false, outFlags && *outFlags & SQLITE_OPEN_READONLY, 0, name};
        file->pMethods = databaseMethods();
    } else {
        plainJournal = file->pMethods;
        sqlite3_file *database = flags & SQLITE_OPEN_READWRITE ? sqlite3_database_file_object(name) : nullptr;
        result = database ? holdJournal(openedLast, database) : SQLITE_OK;
        if (result != SQLITE_OK) {
            plainJournal->xClose(file);
            file->pMethods = nullptr;
            return result;
        }
        journalOf(file) = new Journal(file, name, database);
        file->pMethods = journalMethods();
    }
    return result;
}

/// A journal whose head is clear takes part in nothing: for readers it isn't there.
int access(sqlite3_vfs *, const char *name, int flags, int *answer)
{
    const size_t length = std::strlen(name);
    if (flags == SQLITE_ACCESS_EXISTS && length > 8 && std::strcmp(name + length - 8, "-journal") == 0) {
        // Who only reads a file on NFS is promised to hear of changes first, and holds up others when he can't.
        int file = openUnlessPipe(name, O_RDWR | O_NOFOLLOW | O_CLOEXEC);
        if (file < 0)
            file = openUnlessPipe(name, O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
        if (file >= 0) {
            char first = 0;
            const bool failed = ::read(file, &first, 1) < 0; // then it may hold something
            ::close(file);
            *answer = failed || first != 0;
            return SQLITE_OK;
        }
        if (struct stat found = {}; ::lstat(name, &found) == 0 && S_ISFIFO(found.st_mode))
            ::unlink(name); // a pipe of that name is nobody's
    }
    return plain->xAccess(plain, name, flags, answer);
}

/// SQLite would follow the links in a path, also in that of a `HeldFolder`, which is there to be opened as it stands.
int fullPath(sqlite3_vfs *, const char *name, int size, char *path)
{
    constexpr char held[] = "/proc/self/fd/";
    if (std::strncmp(name, held, sizeof held - 1) != 0)
        return plain->xFullPathname(plain, name, size, path);
    if (int(std::strlen(name)) >= size)
        return SQLITE_CANTOPEN;
    std::strcpy(path, name);
    return SQLITE_OK;
}

} // namespace

void Journals::use()
{
    static sqlite3_vfs ours = [] {
        plain = sqlite3_vfs_find(nullptr);
        plain->xSetSystemCall(plain, "open", reinterpret_cast<sqlite3_syscall_ptr>(openNoted));
        sqlite3_vfs changed = *plain;
        changed.zName = "lidvar";
        changed.szOsFile += int(sizeof(Known));
        changed.xOpen = openFile;
        changed.xAccess = access;
        changed.xFullPathname = fullPath;
        return changed;
    }();
    if (sqlite3_vfs_find(nullptr) != &ours)
        sqlite3_vfs_register(&ours, 1);
}

/// Null for a file that isn't ours, as those in memory.
static Known *knownOf(sqlite3 *handle, const char *schema)
{
    sqlite3_file *file = nullptr;
    sqlite3_file_control(handle, schema, SQLITE_FCNTL_FILE_POINTER, &file);
    return file && file->pMethods == databaseMethods() ? &known(file) : nullptr;
}

void Journals::setDurable(sqlite3 *handle, const char *schema, bool durable)
{
    if (Known *file = knownOf(handle, schema))
        file->durable = durable;
}

bool Journals::mayReadHaveBroken(sqlite3 *handle, const char *schema)
{
    const Known *file = knownOf(handle, schema);
    return file && (file->isRead ? mayBeLost(file->lockedAt) : file->wasReadLong);
}

bool Journals::isLogLost(sqlite3 *handle, const char *schema)
{
    const Known *file = knownOf(handle, schema);
    struct stat present = {};
    return file && file->log != 0
        && (::stat(sqlite3_filename_wal(sqlite3_db_filename(handle, schema)), &present) != 0
            || present.st_ino != file->log);
}

void Journals::leaveLog(const char *databaseFile)
{
    constexpr int howWritten = 18;
    char way = 0;
    const int file = ::open(databaseFile, O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
    const bool hasLog = file >= 0 && ::pread(file, &way, 1, howWritten) == 1 && way == 2;
    if (file >= 0)
        ::close(file);
    if (!hasLog)
        return;
    sqlite3 *handle = nullptr;
    if (sqlite3_open_v2(databaseFile, &handle, SQLITE_OPEN_READWRITE, nullptr) == SQLITE_OK) {
        sqlite3_busy_timeout(handle, Patience::usual);
        // Locked for itself alone, SQLite keeps the log's index in its own memory.
        sqlite3_exec(handle, "PRAGMA locking_mode=EXCLUSIVE; PRAGMA synchronous=EXTRA; PRAGMA journal_mode=DELETE",
                     nullptr, nullptr, nullptr);
    }
    sqlite3_close(handle);
}

void Journals::makeFor(const char *databaseFile)
{
    onNetwork = true;
    struct stat status = {};
    if (::stat(databaseFile, &status) != 0)
        return;
    const std::string journal = std::string(databaseFile) + "-journal";
    const int file = ::open(journal.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, status.st_mode & 0777);
    if (file >= 0)
        ::close(file);
}

Journals::SyncedLater::SyncedLater()
{
    syncLater = true;
}

Journals::SyncedLater::~SyncedLater()
{
    syncLater = false;
    for (const std::string &name : std::exchange(unsynced, {})) {
        const int file = ::open(name.c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC);
        if (file < 0)
            continue; // what is gone can't come back
        ::fdatasync(file); // a disk that refuses this refuses the next commit too
        ::close(file);
    }
}
