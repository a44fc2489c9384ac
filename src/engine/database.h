#pragma once

#include "base/errors.h"
#include <QSet>
#include <QString>
#include <QVariant>
#include <functional>
#include <memory>

/// The database folder: `BIN` for the installation, `DANE.<n>` for each firm, on a disk or a server. One object and
/// one connection a process. Every error is an `Error` of the right kind with the file's name; nothing is half written.
class Database {
public:
    /// Opens an existing database folder. Refuses one made by a newer program, upgrades an older one.
    explicit Database(const QString &root);
    ~Database();
    Database(const Database &) = delete;
    Database &operator=(const Database &) = delete;

    /// Makes the folder with its installation file and all tables of it. Fails when there is one.
    static void create(const QString &root);
    /// Whether the folder holds a database that this program can open.
    static bool isValid(const QString &root);

    QString root() const;
    QString installationFolder() const; ///< <root>/BIN
    QString firmFolder() const; ///< of the current firm; "" before one is chosen

    /// Makes `folder` (<root>/DANE.<n>) the current firm's, creating its file and tables when they are missing. Tables
    /// that are open there must be closed before; they follow at their next open. "" leaves no firm.
    void setFirmFolder(const QString &folder);

    /// Where the current firm finds a table. For tables of either folder (`Folder::Either`) that is the firm's, unless
    /// they were placed in the installation's.
    QString folderOf(const QString &table) const;
    void placeInInstallation(const QString &table, bool yes);

    /// What others are told when they meet a lock of this process.
    void setUserName(const QString &name);
    QStringList otherUsers() const; ///< names of those who have the database open elsewhere
    /// For a program that only waits for its end: others can have the database alone. Nothing may be read after it.
    void standBack();

    /// The name by which SQL reaches a folder's tables: `bin`, `firm`, or one of its own for other firms', attached on
    /// demand and let go when room is needed.
    QString schema(const QString &folder);
    bool tableExists(const QString &folder, const QString &table);

    /// One statement with bound values (?1, ?2 … or in order); answers the rows changed. Names are double-quoted,
    /// tables always with their schema: `UPDATE firm."KSIEGA" SET "@P"=?1 WHERE "@I"=?2`. An empty text is written as
    /// null, as fields do. Runs in a transaction of its own when there is none. New rows take their key from `nextKey`,
    /// in SQL `next_key('firm','KSIEGA')`. Uses that other rows count are written by `QzTable`: changing a counted
    /// reference here, or deleting rows that have one, is an error outside of `UsesCountedByHand`.
    int exec(const QString &sql, const QVariantList &values = {});
    /// The same for a write that can hardly fail and whose count nobody needs: on a server it costs no wait. If it does
    /// fail, the next statement throws the error, and the whole transaction may be lost.
    void execLater(const QString &sql, const QVariantList &values = {});
    /// The rows of a SELECT, read to the end at once. Numbers come as int, qint64 or double, dates as ISO text.
    QList<QVariantList> select(const QString &sql, const QVariantList &values = {});
    QVariant value(const QString &sql, const QVariantList &values = {}); ///< first column of the first row, or null

    /// The next key of a table: unique for ever, across computers, not given again after a delete. With `count`, the
    /// first of so many in a row. Keys grow, but not without gaps: what a long transaction leaves is not given again.
    int nextKey(const QString &folder, const QString &table, int count = 1);

    /// A number that is another one after every change of the table, whoever made it: what was read from the table
    /// holds for as long as it stays. A write of ours that changes rows adds 1.
    qint64 changeOf(const QString &folder, const QString &table);

    /// Whether somebody edits that row or types it in, this process included.
    bool isRowHeld(const QString &folder, const QString &table, int key) const;

    bool inTransaction() const;
    /// Off: commits don't wait for the disk. For tests, and for files that are thrown away when their making fails.
    void setDurable(bool durable);

    struct Private;
    Private &d() const { return *m_d; } ///< for the files of engine/ only

private:
    Database(const QString &root, bool create);
    std::unique_ptr<Private> m_d;
};

/// While it lives, SQL may change references that are counted: for code that settles the use counters ("@UC") itself,
/// or has them all counted anew.
class UsesCountedByHand {
public:
    explicit UsesCountedByHand(Database &database);
    ~UsesCountedByHand();
    UsesCountedByHand(const UsesCountedByHand &) = delete;
    UsesCountedByHand &operator=(const UsesCountedByHand &) = delete;

private:
    Database &m_database;
};

/// The database for this process alone while it lives: for repairs, packing, changes to tables. Throws TableBusy with
/// the name of somebody who works there; who comes meanwhile is told who has it.
class AloneInDatabase {
public:
    explicit AloneInDatabase(Database &database);
    ~AloneInDatabase();
    AloneInDatabase(const AloneInDatabase &) = delete;
    AloneInDatabase &operator=(const AloneInDatabase &) = delete;

private:
    Database &m_database;
    bool m_own;
};

/// All or nothing for what belongs together, in one folder's file: writing to a second file inside it is an error, and
/// so is asking the user a question. Transactions nest; the outermost one commits, and an inner one that is not
/// committed takes back only its own part.
class Transaction {
public:
    Transaction(Database &database, const QString &folder);
    /// Writes rows of these tables that nobody else changes now, as the details of a document that is being typed for
    /// the first time. On a server it waits for nobody, and others write meanwhile, until it comes to a table that
    /// isn't among these: then it needs the firm alone, as all others do.
    Transaction(Database &database, const QString &folder, const QSet<QString> &ownRowsOf);
    ~Transaction(); ///< takes everything back unless committed
    Transaction(const Transaction &) = delete;
    Transaction &operator=(const Transaction &) = delete;

    void commit();
    /// Runs after the outermost commit, or at once when no transaction is open; dropped when that one is taken back.
    static void afterCommit(Database &database, std::function<void()> action);

private:
    Database &m_database;
    bool m_open = false;
};
