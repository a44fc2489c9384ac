#include "engine/files/sqlitefiles.h"

#include "base/fileplace.h"
#include <QFile>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sqlite3.h>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

namespace {

/// SQLite's files as they are, and the methods of its databases.
sqlite3_vfs *plain = nullptr;
const sqlite3_io_methods *plainDatabase = nullptr;

/// What we know of an open database file. It stands behind SQLite's own part of it.
struct Known {
    bool isReadOnly; ///< this user can't write to it
    ino_t log; ///< its write-ahead log, 0
    const char *name; ///< the path by which it was opened
};
Known &known(sqlite3_file *file)
{
    return *reinterpret_cast<Known *>(reinterpret_cast<char *>(file) + plain->szOsFile);
}

int unlinkHeld(const char *name)
{
    return removeFile(QFile::decodeName(name)) ? 0 : -1;
}

const sqlite3_io_methods *databaseMethods()
{
    static sqlite3_io_methods methods = [] {
        sqlite3_io_methods changed = *plainDatabase;
        changed.xRead = [](sqlite3_file *file, void *bytes, int count, sqlite3_int64 place) {
            const int result = plainDatabase->xRead(file, bytes, count, place);
            // Who can't write can't make a log either, and needs none while there is none: he reads as if the file had
            // a rollback journal, and keeps out whoever would end a log meanwhile.
            constexpr int howWritten = 18;
            if (known(file).isReadOnly && place == 0 && count > howWritten + 1)
                std::memset(static_cast<char *>(bytes) + howWritten, 1, 2);
            return result;
        };
        // SQLite would delete the log's index by the path that the first of our connections had, which can be another
        // file's by now: see `HeldFolder::entry`.
        changed.xShmUnmap = [](sqlite3_file *file, int isLast) {
            const int result = plainDatabase->xShmUnmap(file, 0);
            if (isLast)
                unlinkHeld((known(file).name + std::string("-shm")).c_str());
            return result;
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
thread_local int openedLast = -1;

/// A pipe would be waited for, and anybody who may write in the folder can have put one there.
int openUnlessPipe(const FilePlace &place, int flags, int mode)
{
    if (place.folder() < 0)
        return -1;
    const int file = ::openat(place.folder(), place.name(), flags | O_NONBLOCK, mode);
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
    const QString path = QFile::decodeName(name);
    const bool standsAside = file.ends_with("-journal") || file.ends_with("-wal") || file.ends_with("-shm");
    openedLast = openUnlessPipe(FilePlace(path), standsAside || knowsNoLinks(path) ? flags | O_NOFOLLOW : flags, mode);
    if (openedLast >= 0 && standsAside && flags & O_CREAT)
        shareWithUsersOf(name, openedLast);
    return openedLast;
}

int openFile(sqlite3_vfs *, const char *name, sqlite3_file *file, int flags, int *outFlags)
{
    // Once a transaction is taken back, SQLite opens what its journal names as the common one of several databases, and
    // deletes it. We never write to two at once, and a journal that somebody sent can name any file of its user. Only
    // this opening of the database fails; the next one finds nothing left to take back.
    if (flags & SQLITE_OPEN_SUPER_JOURNAL)
        return SQLITE_CANTOPEN;
    const int result = plain->xOpen(plain, name, file, flags, outFlags);
    if (result != SQLITE_OK || !file->pMethods)
        return result;
    if (struct stat log = {}; flags & SQLITE_OPEN_WAL && ::fstat(openedLast, &log) == 0)
        known(sqlite3_database_file_object(name)).log = log.st_ino;
    if (flags & SQLITE_OPEN_MAIN_DB) {
        if (plainDatabase != file->pMethods)
            plainDatabase = file->pMethods;
        known(file) = {outFlags && *outFlags & SQLITE_OPEN_READONLY, 0, name};
        file->pMethods = databaseMethods();
    }
    return result;
}

/// A pipe that has a journal's name is nobody's, and would keep everybody out.
int access(sqlite3_vfs *, const char *name, int flags, int *answer)
{
    struct stat found = {};
    if (std::string_view(name).ends_with("-journal") && ::lstat(name, &found) == 0 && S_ISFIFO(found.st_mode))
        unlinkHeld(name);
    return plain->xAccess(plain, name, flags, answer);
}

/// SQLite would follow the links in a path, also where none may be.
int fullPath(sqlite3_vfs *, const char *name, int size, char *path)
{
    if (!knowsNoLinks(QFile::decodeName(name)))
        return plain->xFullPathname(plain, name, size, path);
    if (int(std::strlen(name)) >= size)
        return SQLITE_CANTOPEN;
    std::strcpy(path, name);
    return SQLITE_OK;
}

} // namespace

void SqliteFiles::use()
{
    static sqlite3_vfs ours = [] {
        // Counting its memory would let only one thread at a time have some.
        sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);
        plain = sqlite3_vfs_find(nullptr);
        plain->xSetSystemCall(plain, "open", reinterpret_cast<sqlite3_syscall_ptr>(openNoted));
        plain->xSetSystemCall(plain, "unlink", reinterpret_cast<sqlite3_syscall_ptr>(unlinkHeld));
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

bool SqliteFiles::isLogLost(sqlite3 *handle, const char *schema)
{
    sqlite3_file *file = nullptr;
    sqlite3_file_control(handle, schema, SQLITE_FCNTL_FILE_POINTER, &file);
    if (!file || !file->pMethods || file->pMethods != databaseMethods()) // in memory
        return false;
    const ino_t log = known(file).log;
    struct stat present = {};
    return log != 0
        && (::stat(sqlite3_filename_wal(sqlite3_db_filename(handle, schema)), &present) != 0 || present.st_ino != log);
}
