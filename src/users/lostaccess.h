#pragma once

#include <QStringList>

class Database;

/// For damaged data, not for forgotten passwords: what general data need after their tables of users, groups or rights
/// lost rows, so that nobody has more rights than before. Users whose group is gone have none, and groups have no
/// rights on a table whose rights are gone. ADMIN and the group of administrators are made again: he has no password
/// only when no other administrator is left who could give him one. Answers what the user has to know and do, a
/// sentence or two each.
QStringList restoreAccess(Database &saved, const QStringList &lostTables);
