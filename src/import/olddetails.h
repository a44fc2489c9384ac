#pragma once

#include "import/faultlist.h"
#include <QList>
#include <optional>

class Database;

// Whose the details are of two documents that had one number: positions, VAT rows, payments. The second document has
// got a new number since, and all of them still name the first.

/// Sums of one detail or all that a document says of itself, in grosze.
using OldAmounts = QList<qint64>;

struct OldDetail {
    OldAmounts amounts; ///< of the same kinds for all
    QList<int> owners; ///< whose it can be, by what else it says
};

/// For each detail, in their order, the document to whose amounts they add up: a whole row of details each if that can
/// be. Nothing where it can't be told.
std::optional<QList<int>> shareOldDetails(const QList<OldAmounts> &documents, const QList<OldDetail> &details);

/// `renumbered`: the new numbers of the documents in `table`, with those that they had. What nobody can tell belongs to
/// none of them afterwards, so that it is in nobody's sums; the check of the books shows it.
void shareOldDetails(Database &draft, const QString &folder, const QString &table, const QMap<int, int> &renumbered,
                     FaultList &faults);

/// One turned bit in an entry's number parts it from all that is its own, and a lost number does: the entry without
/// positions to whose amounts some without an entry add up gets their number again. Where others name the number that
/// it has, the bit was turned in its positions, and they are given back to it.
void restoreOldKeys(Database &draft, const QString &folder, const QMap<int, int> &renumbered, FaultList &faults);
