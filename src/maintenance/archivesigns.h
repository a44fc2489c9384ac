#pragma once

#include <QDateTime>
#include <QString>

// Books can go on in two places: as an archive, and where it was made. Each archive leaves a sign in the books and
// takes it along, so that both know later which archives they have in common. `folder`: of the open database.

QString signArchive(const QString &folder); ///< before it is copied
/// For books that just came, perhaps from a computer whose clock is ahead: what is typed here from now on is later than
/// all their archives.
void putSignsInThePast(const QString &folder);
bool knowsSign(const QString &folder, const QString &sign); ///< whether its books were ever those of that archive
/// When the last one was made that these books and the database file `archived` have in common; of archives without
/// signs, since when they can differ. Null when there is none, or where these can't be read: restoring is also the cure
/// for damaged books.
QDateTime lastSharedArchive(const QString &archived, const QString &folder);
