#pragma once

#include <QStringList>

class Database;

// What the general data need after some of their tables lost rows, so that the program starts again and nobody has more
// rights than before. The functions work on what a `Rescue` saved, before it takes the place of the damaged file, and
// answer what the user has to know and do, a sentence or two each.

/// Users whose group is gone have none, and groups have no rights on a table whose rights are gone. ADMIN and the group
/// of administrators are made again: he has no password only when no other administrator is left who could give him
/// one.
QStringList restoreAccess(Database &saved, const QStringList &lostTables);

/// Every one of these folders gets its firm again, under a name that tells its number and with the settings of a new
/// one. Without its row a firm's books would be out of reach, and put aside for the next new firm.
QStringList restoreFirms(Database &saved, const QStringList &firmFolders);
