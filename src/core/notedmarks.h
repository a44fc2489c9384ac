#pragma once

#include "core/datamodule.h"
#include "core/writeout.h"
#include <QHash>

/// Highlights of very many rows. Each row has its marks in "@P" and "@PS", and to write a hundred thousand long rows
/// takes longer than a click may. So their file notes such marks in a short table, and they come into the rows while
/// the user is idle, also after a crash. Until then `QzTable::IsHighlighted` and `HighlightedSql` know of them; who
/// reads
/// "@P" otherwise calls `writeOut` before. A server's rows get their marks at once.
class NotedMarks : public DataModule, public WritesOut {
public:
    NotedMarks();

    bool areIn(const QString &folder);
    /// Those of the current user.
    void add(const QzTable &table, const QList<int> &ids, bool on);
    QString markOf(const QzTable &table) const; ///< SQL over the row's columns: 1, 0, or null where none is noted

    bool writeSome(); ///< for some milliseconds; answers whether there is more
    void writeOut() override;
    void firmChanged() override;

private:
    void writeNext(const QString &folder);
    void finish(const QString &folder);

    QHash<QString, bool> m_areIn; ///< by folder; others note only marks that this user doesn't see
};

inline constexpr int marksLength = 33; ///< "@PS" has a character for every user

/// Writes marks into rows, and changes only this user's: others may be changing theirs.
void writeMarks(const QString &sqlTable, bool withText, int user, QList<int> ids, bool on);
