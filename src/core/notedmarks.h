#pragma once

#include "core/datamodule.h"
#include "core/writeout.h"
#include <QHash>
#include <optional>

/// Highlights of very many rows. Each row has its marks in "@P" and "@PS", and to write a hundred thousand long rows
/// takes longer than a click may. So their file or server notes such marks in a short table, and they come into the
/// rows while their user is idle, also after a crash. Until then `QzTable::IsHighlighted` and `HighlightedSql` know of
/// them; who reads "@P" otherwise calls `writeOut` before.
///
/// All is about the current user's marks: nobody else sees them.
class NotedMarks : public DataModule, public WritesOut {
public:
    NotedMarks();

    bool areIn(const QString &folder);
    void add(const QzTable &table, const QList<int> &ids, bool on);
    std::optional<bool> markOf(const QzTable &table, int id); ///< nothing when none is noted
    QList<int> highlightedIn(const QzTable &table); ///< the keys of those rows that it shows, in their order
    QString sqlFor(const QzTable &table) const; ///< over the row's columns: 1, 0, or null when none is noted

    bool writeSome(); ///< for some milliseconds; answers whether there is more
    void writeOut() override;
    void firmChanged() override;

private:
    /// Neighbouring keys, each with a bit.
    struct Block {
        int known = 0;
        int marked = 0;
    };
    using Blocks = QHash<int, Block>;

    static std::optional<bool> markIn(const Blocks &blocks, int id);
    QHash<QString, Blocks> &notesIn(const QString &folder);
    bool writeNext(const QString &folder);
    void finish(const QString &folder);

    int m_user = 0; ///< whose notes were read
    QHash<QString, QHash<QString, Blocks>> m_notes; ///< by folder and table, until all stand in their rows
};

inline constexpr int marksLength = 33; ///< "@PS" has a character for every user

/// Writes marks into rows, and changes only this user's: others may be changing theirs.
void writeMarks(const QString &sqlTable, bool withText, int user, QList<int> ids, bool on);
