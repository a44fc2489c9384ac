#pragma once

struct sqlite3;

/// How this program's databases are kept whole. On the computer's own disk that is SQLite's write-ahead log: a commit
/// waits once for the disk and for no reader. Over a network that log would destroy the file; there databases have
/// rollback journals, made for a folder that many computers share.
///
/// With SQLite's own ones a commit keeps every reader and writer out for four or five waits for the disk. Here readers
/// wait for one of them and writers for two:
///
/// 1. What the transaction replaces is collected in memory, then written and synced in one go, while others still read.
///    Its head tells its length and a checksum over every byte. A journal that the power cut short doesn't match, and
///    counts for nothing: the database was not touched yet.
/// 2. The database is written and synced, and the journal's head cleared.
/// 3. The others go on. Only then the cleared head is synced: should the power fail before, the transaction that nobody
///    was told of yet is taken back, or the next one's journal stands in its place.
///
/// The journal stays where it is: a computer that remembers that there was none, as network mounts do for a while,
/// could miss a fresh one. SQLite itself can read it, if it must.
namespace Journals {

/// Every database that is opened later has such a journal. Call it before; again does nothing.
void use();

/// Off: commits to this attached file don't wait for the disk. What was written still outlives the process.
void setDurable(sqlite3 *handle, const char *schema, bool durable);

/// For a database file on a network mount: makes its empty journal, which must be there before anybody looks for it.
/// Here others don't go on before the last sync: the server wouldn't know yet that the transaction has ended, and it
/// may have given our locks to others, who took it back.
void makeFor(const char *databaseFile);

/// For a database file on a network mount, before it is opened there: one that was copied with a log from a computer's
/// own disk gets what stands in it, and a journal again.
void leaveLog(const char *databaseFile);

/// Whether somebody has deleted this attached file's log while it was open: what is written there then is lost.
bool isLogLost(sqlite3 *handle, const char *schema);

/// Whether the last reading of this attached file took so long that its lock may have been lost: others may have
/// written meanwhile, and what was read doesn't fit together.
bool mayReadHaveBroken(sqlite3 *handle, const char *schema);

/// While it lives, commits let others go on before their last sync; it is made up for at the end.
class SyncedLater {
public:
    SyncedLater();
    ~SyncedLater();
    SyncedLater(const SyncedLater &) = delete;
    SyncedLater &operator=(const SyncedLater &) = delete;
};

} // namespace Journals
