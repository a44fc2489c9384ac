#pragma once

#include "base/files.h"
#include <QStringList>
#include <functional>

/// New data for the open database, all or nothing. They are made beside it, in `draft`, which is laid out as a database
/// folder; then folders and files change places, and one commit in BIN decides whether that holds. What fails before
/// it is taken back, after a crash by the next program that opens the database.
///
/// The program must have the database alone and no table open. Names are paths from the database's folder: "DANE.2",
/// "BIN/user3.ini".
class Replacement {
public:
    Replacement();
    ~Replacement(); ///< a draft that was not put in place is deleted
    Replacement(const Replacement &) = delete;
    Replacement &operator=(const Replacement &) = delete;

    QString draft() const;
    HeldFolder folder(const QString &name) const; ///< of the draft, for its files
    void add(const QString &name); ///< of the draft: takes the place of whatever is called so
    void remove(const QString &name); ///< where there is one
    /// The tables of the draft's BIN take the place of the database's. The secrets of those who aren't the same any
    /// more, firms and users, go with them.
    void addInstallationTables(const QStringList &strangers = {"firm", "user"});

    /// No firm is current afterwards. When it throws, the database is as it was; else `SettleReplacement` is due.
    /// `together` writes into the installation's tables, unless these are replaced, what is to hold from the same
    /// moment.
    void putInPlace(const std::function<void()> &together = {});

private:
    QStringList m_leaving;
    QStringList m_coming;
    QStringList m_forgotten;
    bool m_installationTables = false;
};

/// Completes a replacement that holds: deletes the old data and counts the uses of rows anew, telling the user what
/// fails. Takes back one that doesn't hold; when that throws, nobody may work in the database. Mostly there is none.
void SettleReplacement();
/// The same while no database is open, and before the folder is judged: a crash may have left it without program.ini.
void SettleReplacementIn(const QString &databaseFolder);
