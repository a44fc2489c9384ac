#pragma once

#include "base/files.h"
#include <QStringList>
#include <QTemporaryDir>
#include <functional>
#include <memory>

/// New data for the open database, all or nothing. They are made beside it, in `draft`, which is laid out as a database
/// folder; then folders and files change places, and one commit in BIN decides whether that holds. What fails before
/// it is taken back, after a crash by the next program that opens the database.
///
/// On a server the draft lies in a temporary folder of this computer, and one transaction puts everything in place
/// (engine/server/serverreplacement.h). Files beside the tables of firms have no place there.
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

    /// No firm is current afterwards. When it throws, the database is as it was; else `settleReplacement` is due.
    /// `together` writes into the installation's tables, unless these are replaced, what is to hold from the same
    /// moment.
    void putInPlace(const std::function<void()> &together = {});
    /// On a server: those who came with the general tables, and can't log on before ADMIN gives them a password.
    const QStringList &newUsers() const { return m_newUsers; }

private:
    void putOnServer(const std::function<void()> &together);

    std::unique_ptr<QTemporaryDir> m_local; ///< where the draft of a server's data lies
    QStringList m_leaving;
    QStringList m_coming;
    QStringList m_forgotten;
    QStringList m_newUsers;
    bool m_installationTables = false;
};

/// Completes a replacement that holds: deletes the old data and counts the uses of rows anew, telling the user what
/// fails. Takes back one that doesn't hold; when that throws, nobody may work in the database. Mostly there is none.
void settleReplacement();
/// The same while no database is open, and before the folder is judged: a crash may have left it without program.ini.
void settleReplacementIn(const QString &databaseFolder);
