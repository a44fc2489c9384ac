#pragma once

#include "engine/database.h"
#include <QDate>

// Who works at a database on a server. Each of its users is a login there, and the server checks his password: it keeps
// no password and is sent none, only what is reckoned from it here.

/// False while the line to the server is broken: it is sought meanwhile, and this never waits. Also true for files.
bool isAnswering(const Database &database);
/// The root of Lidvar's database on a computer that users call "biuro", "192.168.1.5" or "biuro:5433".
QString rootOnServer(const QString &computer);
QString computerOf(const QString &root);
/// With all that is in it; logins stay. For one whose making failed.
void removeDatabaseOnServer(const QString &root);
/// Set while everything is being copied there. Who finds it later finds a part of the books only.
void markUnfinishedCopy(Database &database, bool isUnfinished);
bool isUnfinishedCopy(Database &database);
bool isServerThere(const QString &root); ///< whether that computer answers as one that keeps databases

/// Throws what the user is to be told when the server doesn't let him in. Else databases there are opened in his name.
void becomeServerUser(const QString &root, const QString &user, const QString &password);
QString serverUser(); ///< in whose name they are opened now

/// The open database goes on in another user's name: until this ends, or for good after `keep`.
class OtherServerUser {
public:
    OtherServerUser(Database &database, const QString &user, const QString &password);
    ~OtherServerUser();
    OtherServerUser(const OtherServerUser &) = delete;
    OtherServerUser &operator=(const OtherServerUser &) = delete;
    void keep() { m_database = nullptr; }

private:
    void goBack();

    Database *m_database;
    QString m_user, m_password; ///< before
};

/// The day of the server's last copy of its data, when that was more than two days ago; also null where it makes none.
QDate missingCopySince(Database &database);

bool isServerPassword(Database &database, const QString &user, const QString &password);

// For administrators, and part of the transaction that writes the user's row.
/// Makes his login, or changes it. With "" the present password stays, and who has none can't log on.
void keepLogin(Database &database, const QString &user, bool administrator, const QString &password);
void renameLogin(Database &database, const QString &user, const QString &to);
void removeLogin(Database &database, const QString &user);

void changeOwnLogin(Database &database, const QString &password); ///< for everybody
