/*
 * Collects, for each block, the offsets of whole 512-byte sectors that are all zeros, and sets
 * aside the rows that overlap one. The rows clear of them teach which columns other than texts and
 * blobs are filled everywhere, and at the end the rows set aside are judged against that. So
 * enter() has to precede take() for the rows of its block, and faults() has to wait for the last
 * row.
 */
#include "import/lostsectors.h"

#include "import/faultlist.h"

static constexpr qsizetype sectorSize = 512;

LostSectors::LostSectors(const QList<ColumnDef> &columns, const QList<int> &places, bool areProtected)
    : m_columns(columns), m_places(places), m_protected(areProtected)
{
    for (const ColumnDef &column : columns)
        m_always.push_back(column.type != FieldType::Text && column.type != FieldType::Memo
                           && column.type != FieldType::Blob && column.type != FieldType::Graphic);
}

void LostSectors::enter(const QByteArray &block, qint64 place)
{
    static const QByteArray zeros(sectorSize, '\0');
    m_empty.clear();
    // Sectors count from the start of the file: in a block from place 1300 the first boundary is
    // at 236, as 1300 % 512 is 276. Sectors cut by an end of the block are left out.
    for (qsizetype at = (sectorSize - place % sectorSize) % sectorSize; at + sectorSize <= block.size();
         at += sectorSize)
        if (QByteArrayView(block).sliced(at, sectorSize) == zeros)
            m_empty << at;
}

void LostSectors::take(const QVariantList &row, qsizetype begin)
{
    QList<qsizetype> lost;
    // Ranges are half-open, so a field that ends where the sector begins isn't counted. The
    // sectors rise, and so do the columns in `lost`: its first and last are the ones that faults()
    // names.
    for (const qsizetype sector : std::as_const(m_empty))
        for (qsizetype i = 0; i < row.size(); ++i)
            if (begin + m_places[i + 1] > sector && begin + m_places[i] < sector + sectorSize)
                lost << i;
    if (!lost.isEmpty()) {
        m_doubtful.append({row, lost});
        return;
    }
    ++m_sound;
    for (qsizetype i = 0; i < row.size(); ++i)
        if (row[i].isNull())
            m_always[size_t(i)] = false;
}

/// Such a row lacks other fields, too, that all others have: a month without income. None is without its number.
bool LostSectors::isBlank(const Doubtful &doubtful) const
{
    const auto &[row, lost] = doubtful;
    bool lacksMore = false;
    for (qsizetype i = 0; i < row.size(); ++i)
        if (!lost.contains(i))
            lacksMore = lacksMore || (m_always[size_t(i)] && row[i].isNull());
        else if (m_columns[i].name == "@I" && row[i].isNull())
            return false;
    return lacksMore;
}

QStringList LostSectors::faults() const
{
    constexpr int fewest = 5; // that tell what every row has
    QStringList names, found;
    for (const ColumnDef &column : m_columns)
        names << column.name;
    for (const Doubtful &doubtful : m_doubtful) {
        const auto &[row, lost] = doubtful;
        const auto isAlwaysFilled = [this](qsizetype column) { return m_always[size_t(column)]; };
        // Without a password the zeros may be mere empty fields, so it takes five sound rows to
        // compare with, a lost column that they all fill, and a row that isn't blank elsewhere.
        if (m_protected || (m_sound >= fewest && std::ranges::any_of(lost, isAlwaysFilled) && !isBlank(doubtful)))
            found << QString("zgubiona część pozycji, od pola %1 do %2: %3")
                         .arg(names[lost.first()], names[lost.last()], rowInWords(names, row));
    }
    return found;
}
