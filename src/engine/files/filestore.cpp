/*
 * Runs a data folder whose tables are SQLite files on this computer, all worked on through one
 * connection that the caller lends. The constructor checks the share, takes a seat among the users
 * and then puts two callbacks on the connection: one waits for locks, the other notes how long the
 * log has grown. Each folder is served by a `FileFolder` from `attach`; what concerns them all,
 * such as durability, tidying and errors, goes through the list of attached ones. Who else works
 * here is answered by the seats and the lock files, not by SQLite.
 */
#include "engine/files/filestore.h"

#include "base/files.h"
#include "base/folders.h"
#include "engine/connection.h"
#include "engine/files/filefolder.h"
#include "engine/files/share.h"
#include "engine/files/sqlitefiles.h"
#include "engine/files/tablefiles.h"
#include "engine/firmfolder.h"
#include "engine/foldertables.h"
#include "engine/sqlerrors.h"
#include "engine/statement.h"
#include <QDir>
#include <QFileInfo>
#include <sqlite3.h>

FileStore::FileStore(Connection &connection, const QString &root) : m_connection(connection), m_root(root)
{
    const QString installation = root + QStringLiteral("/BIN");
    checkShare(root);
    // The seat comes first, because the lock file is opened under its number.
    m_seats = std::make_unique<Seats>(seatsFileOf(installation));
    m_use = std::make_unique<LockFile>(lockFileOf(installation), m_seats->own());

    // SQLite calls this again and again while a lock is taken, with `tries` 0, 1, 2 and so on. The
    // 0 marks a new wait, so patience starts afresh there; without that, a second lock would get
    // only what the first one left over. Answering 0 makes SQLite give up with SQLITE_BUSY, which
    // ends in `fail`.
    const auto waitForLock = [](void *store, int tries) { // from 0 on for each lock
        auto &self = *static_cast<FileStore *>(store);
        if (tries == 0)
            self.m_waiting.emplace(self.patience);
        return int(self.m_waiting->wait());
    };
    // Both callbacks keep the address of this store, so no statement may run on the connection
    // once the store is gone.
    sqlite3_busy_handler(connection.handle(), waitForLock, this);
    const auto noteLog = [](void *store, sqlite3 *, const char *, int pages) {
        static_cast<FileStore *>(store)->m_loggedPages = pages;
        return SQLITE_OK;
    };
    sqlite3_wal_hook(connection.handle(), noteLog,
                     this); // in place of SQLite's own checkpoints: `FileFolder::emptyLog`
}

FileStore::~FileStore() = default;

void FileStore::start(const QString &root)
{
    const QString folder = root + QStringLiteral("/BIN");
    checkShare(root);
    if (QFileInfo::exists(databaseFile(folder)))
        throw Error(ErrorKind::FileError, QStringLiteral("W tym katalogu jest już baza danych: ") + root);
    ForceFolders(folder);
}

bool FileStore::isAt(const QString &root)
{
    // Through SQLite: opening the file in any other way would drop the locks that this process holds on it. For
    // writing, because a crash may have left it half written.
    SqliteFiles::use();
    const QByteArray file = databaseFile(root + QStringLiteral("/BIN")).toUtf8();
    try {
        checkShare(root);
    } catch (const UnsafeFolder &) { // who opens it is told why; even reading would write into the log's index
        return pathExists(QString::fromUtf8(file));
    }
    sqlite3 *handle = nullptr;
    sqlite3_stmt *version = nullptr;
    bool valid = sqlite3_open_v2(file.constData(), &handle, SQLITE_OPEN_READWRITE, nullptr) == SQLITE_OK
        && sqlite3_busy_timeout(handle, Patience::usual) == SQLITE_OK
        && sqlite3_prepare_v2(handle, "PRAGMA user_version", -1, &version, nullptr) == SQLITE_OK
        && sqlite3_step(version) == SQLITE_ROW;
    // A new or empty database has user_version 0 and doesn't count; neither does one whose number
    // is above the declared one.
    valid = valid && sqlite3_column_int(version, 0) > 0 && sqlite3_column_int(version, 0) <= declaredVersion().size;
    // Reached after a failure at any step too: SQLite accepts a null statement here, and a failed
    // open can still leave a handle to close.
    sqlite3_finalize(version);
    sqlite3_close(handle);
    return valid;
}

QStringList FileStore::firmFolders()
{
    return firmFoldersIn(m_root);
}

bool FileStore::exists(const QString &folder)
{
    return pathExists(folder);
}

bool FileStore::hasTables(const QString &folder)
{
    // A missing file has size 0 as well, so it and an empty one both count as having no tables.
    return QFileInfo(databaseFile(folder)).size() > 0;
}

void FileStore::rename(const QString &folder, const QString &to)
{
    RenameFileReplacing(folder, to);
}

void FileStore::remove(const QString &folder)
{
    DeleteFolderTree(folder);
    QDir().rmdir(folder);
}

std::unique_ptr<StoredFolder> FileStore::attach(const QString &folder, const QString &schema, bool create)
{
    return std::make_unique<FileFolder>(*this, folder, schema, create);
}

void FileStore::readTogether(bool on)
{
    if (on) {
        m_connection.execute("BEGIN");
        // Counted only once BEGIN is through, so that a folder can tell this view from the one it
        // last read in.
        ++m_view;
    } else {
        m_connection.tryExecute("COMMIT");
    }
}

bool FileStore::tidyUp()
{
    // Stops at the first folder that answers true; those after it wait for another call.
    return std::ranges::any_of(m_folders, [](FileFolder *folder) { return folder->tidyUp(); });
}

void FileStore::setDurable(bool durable)
{
    m_durable = durable;
    for (FileFolder *folder : m_folders)
        folder->applyDurable();
}

// --- Errors

void FileStore::fail(int code, const QString &sql)
{
    // The low byte is the general kind of an extended code: SQLITE_BUSY_SNAPSHOT is 517, and 517 &
    // 0xFF gives 5, SQLITE_BUSY.
    const int kind = code & 0xFF;
    QString file = m_root;
    for (FileFolder *folder : m_folders) {
        if (!folder->isMeantBy(sql))
            continue;
        file = folder->place();
        // Doesn't return: a busy folder is reported with the name of who holds it. Other errors go
        // on to the general message, which names the root when no folder is meant.
        if (kind == SQLITE_BUSY)
            folder->throwWriting();
    }
    throwSqlError(code, QString::fromUtf8(sqlite3_errmsg(m_connection.handle())), file, sql);
}

// --- Who else is here

int FileStore::enter(Locks::Mode mode)
{
    return m_use->lock(Locks::table({}), mode);
}

void FileStore::leave()
{
    m_use->unlock(Locks::table({}));
}

std::unique_ptr<Locks> FileStore::locks(const QString &folder)
{
    return std::make_unique<LockFile>(lockFileOf(folder), m_seats->own());
}

QString FileStore::nameOf(int holder)
{
    return m_seats->name(holder);
}

QStringList FileStore::otherUsers()
{
    return m_seats->others();
}

void FileStore::setUserName(const QString &name)
{
    m_seats->setName(name);
}

bool FileStore::wasAbandoned()
{
    return m_seats->wasAbandoned();
}

QStringList FileStore::settleAbandoned()
{
    m_seats->settleAbandoned();
    return {};
}
