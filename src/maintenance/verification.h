#pragma once

#include <QStringList>
#include <functional>

class Rescue;
struct User;

/// What the user chose to have verified.
struct VerifyScope {
    enum class Firms { None, Current, All };
    bool general = true; ///< the tables in BIN
    Firms firms = Firms::Current;
    bool files = true; ///< the structure of their files and indexes
    bool useCounters = false; ///< of the whole database, whatever else is chosen
};

/// Checks and repairs the files of a database, a folder at a time, after a safety copy of each. A file that is not
/// sound is built anew from what can be read of it; the user is asked before rows are given up.
class Verification {
public:
    /// `firm` is the number of the current one.
    Verification(const QString &root, int firm);

    // Progress. An error that `step` throws ends the run.
    std::function<void(int steps)> begin = [](int) {};
    std::function<void(const QString &file, const QString &title)> step = [](auto &, auto &) {}; ///< no file: no step

    /// No database may be open, and none is afterwards; others are kept out meanwhile. An error ends the run, and what
    /// was repaired stays so.
    void run(const VerifyScope &scope);

    /// What the run found lost and what is to be done about it, also when it ended early. "" when nothing was.
    QString losses() const;
    QString lossDetails() const { return m_details.join("\r\n"); } ///< a line for each table
    QString copy() const { return m_copy; } ///< of a server's data: the archive with them as they were
    bool usersChanged() const { return m_usersChanged; } ///< users or groups were lost: everybody logs on anew

private:
    void runOnServer(const VerifyScope &scope);
    void mendUsersAndFirms();
    void secure(const QString &folder);
    void repair(const QString &folder, const QString &copy);
    QStringList restoreGeneralRows(const Rescue &rescue, const QStringList &lost) const;
    void verifyTables(const QString &folder);

    QString m_root;
    int m_firm;
    QStringList m_losses; ///< a paragraph for each folder
    QStringList m_details;
    QString m_copy;
    bool m_usersChanged = false;
};

/// Of the open database: ADMIN, the administrators, and the groups that supervise.
bool mayVerify(const User &user);
bool canAnybodyVerify();
