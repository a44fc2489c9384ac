#pragma once

#include <QStringList>

class Database;

/// Every one of these folders gets its firm again, under a name that tells its number and with the settings of a new
/// one. Without its row a firm's books would be out of reach, and put aside for the next new firm. Works on what a
/// `Rescue` saved, before it takes the place of the damaged file; answers what the user has to do.
QStringList restoreFirms(Database &saved, const QStringList &firmFolders);
