#pragma once

#include "engine/database.h"

class ServerConnection;

// What there is to do for tables on a server: their files are its own business.

/// Makes the indexes of a table anew, which reads all its rows, and lifts its key counter above the greatest key. For
/// administrators; nobody else may be at work.
void renewServerTable(Database &database, const QString &folder, const QString &table);
/// Gives the room of deleted rows back. Others go on working; of tables that aren't his own a user leaves it to the
/// server, which does the same by itself from time to time.
void packServerFolder(Database &database, const QString &folder);
qint64 kilobytesOnServer(Database &database, const QString &folder, const QString &table);
void sendToServer(Database &database, const QByteArray &bytes); ///< which only counts them: to measure the way there
bool mayChangeServerTables(Database &database); ///< only administrators
bool mayWrite(Database &database, const QString &folder); ///< this user, its rows; off a server everybody
bool isOpenToUser(Database &database, const QString &folder); ///< so that he may read there, if not more
QSet<int> firmsClosedToUser(Database &database); ///< their numbers
/// Whether one of them has a transfer of the owner for the declaration "@IPit57", PIT5's row 7, or to ZUS for "012014".
bool isPaidInClosedFirm(Database &database, int owner, const QString &payment);
/// After a wait that was too long: sends away who locks with another program what others need. Answers who that is, or
/// who is long at his work; "" for nobody.
QString makeWay(Database &database);

/// The logins of this database's users, by their names here. A server without `logins` (src/office/setup.sql) has none.
QStringList serverLogins(Database &database);
bool hasServerLogins(Database &database);

ServerConnection &lineTo(const Database &database); ///< of one that lies on a server
