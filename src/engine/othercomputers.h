#pragma once

#include "engine/database.h"

class Table;

// What a program has to do with the others that keep the same database.

/// How long to wait for them before FileLocked is thrown, with the name of who is in the way.
void setPatience(Database &database, int milliseconds);

/// While it lives, we wait for others only as long as nobody notices: for what can as well be left undone, as when the
/// user gives up.
class Impatient {
public:
    explicit Impatient(Database &database);
    ~Impatient();
    Impatient(const Impatient &) = delete;
    Impatient &operator=(const Impatient &) = delete;

private:
    Database &m_database;
    int m_before;
};

/// Does a piece of what writing has left for when nobody waits. Answers whether there was any.
bool tidyUp(Database &database);

/// Throws RecordLocked when somebody types in one of these rows, this process included: before SQL deletes them.
void refuseTypedRows(Database &database, const QString &folder, const QString &table, const QList<int> &keys);

/// Who types in these rows just now, this process included: his name by the row's key.
QHash<int, QString> typistsOf(Database &database, const QString &folder, const QString &table, const QList<int> &keys);

/// Whether somebody types in that row, or did so when he was cut off from the server, and may come back to it.
bool isTyped(Database &database, const QString &folder, const QString &table, int key);

/// False when the row that is typed in that table was free for others meanwhile: we were cut off from the server. What
/// they stored there stays then, whatever stood there when the edit began, and nothing more is written for it. Nor can
/// it be when the user has lost his right to write there. To be asked behind a statement, which notices both.
bool keepsEdit(const Table &table);
void confirmEdit(const Table &table); ///< throws when we were cut off, and tells the user to give it up

/// Whether a process that worked here was killed, or its computer stopped, since `settleAbandoned`. On a server one
/// that was only cut off looks the same: it counts when its user begins anew, or after a day.
bool wasAbandoned(Database &database);
/// What they may have left half done has been mended, or is in the transaction that runs: answers their last words.
QStringList settleAbandoned(Database &database);
/// Who was cut off from a server in the middle of typing over half a minute ago. What he has typed waits for him, and
/// holds for others as if he were here: the invoice that he was paying is paid.
QStringList awaitedUsers(Database &database);
void awaitNoLonger(Database &database); ///< they were abandoned
/// Kept on a server with the transaction that is stored next, until the one after it: what others have to do when this
/// program doesn't get that far.
void leaveWord(Database &database, const QString &word);
