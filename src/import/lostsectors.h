#pragma once

#include "engine/catalogue.h"
#include <vector>

/// Finds the rows of an old table that lost a sector of the disk. It reads as zeros, as empty fields do. Under a
/// password nothing is stored so; without one, numbers, dates and switches tell that all other rows have.
class LostSectors {
public:
    /// `places`: where each column begins in a row, and where the last one ends.
    LostSectors(const QList<ColumnDef> &columns, const QList<int> &places, bool areProtected);

    /// A block of the file as it is stored, from that place on.
    void enter(const QByteArray &block, qint64 place);
    /// The next row that was read, and where it begins in the block.
    void take(const QVariantList &row, qsizetype begin);
    QStringList faults() const; ///< once all rows were taken, a line each

private:
    struct Doubtful {
        QVariantList row;
        QList<qsizetype> lost; ///< columns
    };
    bool isBlank(const Doubtful &doubtful) const;

    const QList<ColumnDef> &m_columns;
    QList<int> m_places;
    bool m_protected;
    QList<qsizetype> m_empty; ///< where such sectors begin in the block
    std::vector<bool> m_always; ///< columns that every other row has filled
    int m_sound = 0;
    QList<Doubtful> m_doubtful;
};
