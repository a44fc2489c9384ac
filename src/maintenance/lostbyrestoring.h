#pragma once

#include <QStringList>

/// What an archive of the same books is compared with.
struct BooksHere {
    QString folder; ///< of the open database
    QString copy; ///< where a file may be made
};

struct ReplacedBooks {
    QString lost;
    QStringList deletedThere; ///< documents that nobody touched here, deleted where the archive comes from
};

/// What is lost, or comes back, when the database file `archived` takes their place: what it lacks, what it has as it
/// was before it was corrected here, and what was deleted here. "dokumenty: 4 (m.in. Z 1/08 z 05-08-2014), środki
/// trwałe: 1 (…), zmiany w: TRASY". Two people can have the same books, and what only one of them typed may be older
/// than the archive of the other.
ReplacedBooks lostByRestoring(const QString &archived, const BooksHere &here);

/// Transfers that the bank got from here since `archived` was made are marked as sent there, too: it must not get them
/// again. `folder`: of the books whose place it takes.
void keepSentMarks(const QString &archived, const QString &folder);
