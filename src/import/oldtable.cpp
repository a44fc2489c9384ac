#include "import/oldtable.h"

#include "base/errors.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/mapped.h"
#include "base/polish.h"
#include "base/systemreason.h"
#include "import/faultlist.h"
#include "import/lostsectors.h"
#include "import/oldtable_p.h"
#include <QSet>

namespace {

struct Kind {
    OldCellType type;
    FieldType field;
    int size; ///< in the row; 0: as the column says
};
constexpr Kind kinds[]{
    {Alpha, FieldType::Text, 0},         {Date, FieldType::Date, 4},          {Short, FieldType::Smallint, 2},
    {Long, FieldType::Integer, 4},       {Money, FieldType::Currency, 8},     {Number, FieldType::Float, 8},
    {Logical, FieldType::Boolean, 1},    {Memo, FieldType::Memo, 0},          {Binary, FieldType::Blob, 0},
    {FormattedMemo, FieldType::Memo, 0}, {Ole, FieldType::Blob, 0},           {Graphic, FieldType::Graphic, 0},
    {Time, FieldType::Time, 4},          {Timestamp, FieldType::DateTime, 8}, {Autoinc, FieldType::Integer, 4},
    {Bcd, FieldType::Float, 17},         {Bytes, FieldType::Bytes, 0},
};

} // namespace

OldTable::OldTable(const QString &file, const QString &like)
    : m_file(findPath(file)), m_memos(findPath(file.left(file.lastIndexOf(u'.')) + ".MB"))
{
    if (!m_file.open(QIODevice::ReadOnly))
        throw Error(ErrorKind::FileError,
                    "Błąd otwarcia zbioru: " + file + " (" + systemReason(m_file.errorString()) + ")");
    if (QFile twin(like); !like.isEmpty() && twin.open(QIODevice::ReadOnly))
        readHeader(twin);
    else
        readHeader(m_file);
    readLastKey(file);
}

void OldTable::fail(const QString &what) const
{
    throw Error(ErrorKind::Corrupt, "Uszkodzony zbiór " + m_file.fileName() + " (" + what + ")");
}

void OldTable::readHeader(QFile &of)
{
    QByteArray start = of.read(0x78);
    if (start.size() < 0x78)
        fail("brak nagłówka");
    const char *at = start.constData();
    m_rowSize = word(at);
    m_headerSize = word(at + 0x02);
    m_blockSize = uchar(at[0x05]) * 1024;
    const bool isLong = uchar(at[0x39]) > 4; // older ones have no second part
    m_key = OldTableKey::ofHeader(start);
    m_lastKey = std::max(qFromLittleEndian<qint32>(at + 0x49), 0);
    m_codePage = isLong ? word(at + 0x6A) : 0;
    const uchar kind = uchar(at[0x04]);
    const int rows = qFromLittleEndian<qint32>(at + 0x06);
    if ((kind != 0 && kind != 2) || m_rowSize == 0 || m_blockSize == 0 || m_blockSize > 32 * 1024 || m_headerSize < 0x78
        || m_rowSize > m_blockSize - OldBlockHead::size)
        fail("nagłówek");
    const qint64 blocks = (m_file.size() - m_headerSize + m_blockSize - 1) / m_blockSize;
    m_ends = {.first = word(at + 0x0E),
              .last = word(at + 0x10),
              .firstGivenUp = word(at + 0x4D),
              .blocks = int(std::clamp<qint64>(blocks, 0, 0xFFFF)),
              .rows = std::max(rows, 0),
              .mostRows = (m_blockSize - OldBlockHead::size) / m_rowSize};
    of.seek(0);
    const QByteArray header = of.read(m_headerSize);
    if (header.size() < m_headerSize)
        fail("nagłówek");
    readColumns(header, isLong);
    if (&of == &m_file)
        checkKey();
    else
        findEnds();
}

/// What another table's header can't tell: where the rows begin and end, and how many there are. The longest chain of
/// blocks has them.
void OldTable::findEnds()
{
    m_lastKey = 0;
    m_ends.firstGivenUp = m_ends.first = m_ends.last = m_ends.rows = 0;
    int longest = 0;
    for (int first = 1; first <= m_ends.blocks; ++first) {
        if (headOf(first).previous != 0)
            continue;
        int length = 0;
        int rows = 0;
        int last = 0;
        for (int next = first; next > 0 && next <= m_ends.blocks && length < m_ends.blocks; ++length) {
            const OldBlockHead head = headOf(next);
            if (head.rows < 0 || head.previous != last)
                break;
            rows += head.rows;
            last = std::exchange(next, head.next);
        }
        if (length > longest) {
            longest = length;
            m_ends.first = first;
            m_ends.last = last;
            m_ends.rows = rows;
        }
    }
    if (m_ends.rows == 0)
        fail("nagłówek");
    m_faults << "opis zbioru jest zniszczony. Przyjęto, że jest taki jak w innej firmie";
}

/// With a damaged key every block is noise: then the right one is looked for.
void OldTable::checkKey()
{
    const int first = m_ends.first >= 1 && m_ends.first <= m_ends.blocks ? m_ends.first : 1;
    const auto isFirst = [&](QByteArrayView readable) {
        const OldBlockHead head = OldBlockHead::read(readable, m_rowSize, m_blockSize);
        return head.previous == 0 && head.next <= m_ends.blocks && head.next != first && head.rows > 0
            && (head.next != 0 || head.rows == m_ends.rows);
    };
    const auto makesSense = [&](int number) {
        const OldBlockHead head = headOf(number);
        return head.rows >= 0 && head.next <= m_ends.blocks && head.previous <= m_ends.blocks;
    };
    const int last = m_ends.blocks;
    if (last == 0 || m_ends.rows == 0 || makesSense(first) || makesSense(last) || makesSense((last + 1) / 2))
        return;
    const OldTableKey stored = std::exchange(m_key, OldTableKey());
    const QByteArray begin = block(first, OldTableKey::pieceSize);
    if (!isFirst(begin))
        m_key = OldTableKey::found(begin, first, OldBlockHead::size, isFirst);
    if (isFirst(block(first, OldTableKey::pieceSize)))
        m_faults << "klucz hasła był uszkodzony, znaleziono właściwy";
    else
        m_key = stored;
}

/// Types and sizes, pointers that are of no use in a file, the table's name, then the names of the columns.
void OldTable::readColumns(const QByteArray &header, bool isLong)
{
    const int count = word(header.constData() + 0x21);
    const qsizetype types = isLong ? 0x78 : 0x58;
    const qsizetype tableName = uchar(header[0x39]) >= 0x0C ? 261 : 79;
    qsizetype name = types + 2 * count + 4 + 4 * count + tableName;
    if (count == 0 || name >= header.size())
        fail("kolumny");
    QSet<QString> names;
    int sum = 0;
    for (int i = 0; i < count; ++i) {
        const auto type = uchar(header[types + 2 * i]);
        const int declared = uchar(header[types + 2 * i + 1]);
        const auto *kind = std::ranges::find(kinds, type, &Kind::type);
        const qsizetype end = header.indexOf('\0', name);
        if (end <= name)
            fail("kolumny");
        const QString title = text(QByteArrayView(header).sliced(name, end - name));
        name = end + 1;
        if (names.contains(PolishUpperCase(title)))
            fail("kolumny");
        names.insert(PolishUpperCase(title));
        m_columns.append({.name = title});
        m_cells.append({type, 0, kind == std::end(kinds) ? 0 : kind->size > 0 ? kind->size : declared});
        sum += m_cells.last().size;
    }
    if (sum != m_rowSize)
        restoreColumn(m_rowSize - sum);
    int place = 0;
    for (qsizetype i = 0; i < m_cells.size(); ++i) {
        Cell &cell = m_cells[i];
        const auto *kind = std::ranges::find(kinds, cell.type, &Kind::type);
        if (kind == std::end(kinds) || cell.size == 0
            || (cell.type >= Memo && cell.type <= Graphic && cell.size < memoAddress))
            fail("kolumny");
        m_columns[i].type = kind->field;
        m_columns[i].size = cell.type == Alpha ? cell.size : 0;
        cell.place = std::exchange(place, place + cell.size);
    }
    if (place > m_rowSize)
        fail("kolumny");
    m_areColumnsSure = place == m_rowSize;
    if (!m_areColumnsSure)
        m_faults << QString("pola zajmują %1 z %2 bajtów pozycji, ich wartości mogą być przesunięte")
                        .arg(place)
                        .arg(m_rowSize);
}

/// One damaged type or size moves all columns behind it. The present table tells which it was: only with its type or
/// width the row has the right size.
void OldTable::restoreColumn(int missing)
{
    const TableDef *declared = Catalogue::instance().find(QFileInfo(m_file).completeBaseName());
    std::vector<std::pair<qsizetype, Cell>> found;
    for (qsizetype i = 0; declared && i < m_cells.size(); ++i) {
        const ColumnDef *column = declared->column(m_columns[i].name);
        const Cell &cell = m_cells[i];
        const auto fits = [&](const Kind &kind) {
            const int size = kind.size > 0 ? kind.size : column->size;
            return kind.field == column->type && size > 0 && size == cell.size + missing;
        };
        if (const auto *kind = column ? std::ranges::find_if(kinds, fits) : std::end(kinds); kind != std::end(kinds))
            found.push_back({i, {kind->type, 0, cell.size + missing}});
    }
    if (found.size() != 1)
        return;
    const auto &[place, cell] = found.front();
    m_cells[place] = cell;
    m_faults << "uszkodzony opis pola " + m_columns[place].name + ", przyjęto obecny";
}

void OldTable::readLastKey(const QString &file)
{
    const QFileInfo table(file);
    const QString counter = findPath(table.path() + '/' + table.completeBaseName().toUpper().left(8) + ".INC");
    if (!QFileInfo(counter).isFile())
        return;
    if (const QByteArray bytes = readFile(counter).left(4); bytes.size() == 4)
        m_lastKey = std::max(m_lastKey, qFromLittleEndian<qint32>(bytes.constData()));
}

QStringList OldTable::read(const std::function<void(const QVariantList &row)> &take)
{
    const OldBlockPlan blocks = plan();
    const qsizetype key = std::ranges::find(m_columns, "@I", &ColumnDef::name) - m_columns.begin();
    QStringList faults, doubtful, names;
    for (const ColumnDef &column : m_columns)
        names << column.name;
    QSet<QByteArray> known; ///< the keys of all rows so far, or these themselves
    int rows = 0;
    int repeated = 0;
    QList<int> places = mapped(m_cells, &Cell::place);
    LostSectors lostSectors(m_columns, places << m_rowSize, m_key.isSet());
    const auto takeRows = [&](int number, int from, int to, bool areSure) {
        const QByteArray onDisk = stored(number, m_blockSize);
        const QByteArray bytes = readable(onDisk, number);
        lostSectors.enter(onDisk, placeOf(number));
        to = std::min(to, int(bytes.size() - OldBlockHead::size) / m_rowSize);
        for (int i = from; i < to; ++i) {
            const char *begin = bytes.constData() + OldBlockHead::size + i * m_rowSize;
            const bool isEmpty = std::all_of(begin, begin + m_rowSize, [](char byte) { return byte == 0; });
            if (isEmpty && (key < m_columns.size() || !areSure))
                continue;
            if (!blocks.isSound) {
                const QByteArray identity = key < m_columns.size()
                    ? QByteArray(begin + m_cells[key].place, m_cells[key].size)
                    : QByteArray(begin, m_rowSize);
                if (!areSure && known.contains(identity)) {
                    ++repeated;
                    continue;
                }
                known.insert(identity);
            }
            const QVariantList row = rowAt(begin, faults);
            if (!areSure)
                doubtful << "być może skasowana dawniej, została zachowana: " + rowInWords(names, row);
            else
                lostSectors.take(row, begin - bytes.constData());
            take(row);
            ++rows;
        }
    };
    for (const OldBlockRows &one : blocks.blocks)
        takeRows(one.block, 0, one.sure, true);
    for (const OldBlockRows &one : blocks.blocks)
        if (one.most > one.sure)
            takeRows(one.block, one.sure, one.most, false);

    QStringList told = m_faults;
    if (rows != m_ends.rows)
        told << QString("zbiór jest uszkodzony. Powinien mieć %1 pozycji, a odczytano %2").arg(m_ends.rows).arg(rows);
    else if (!blocks.isSound)
        told << QString("bloki zbioru były źle powiązane. Odczytano wszystkie pozycje: %1").arg(rows);
    if (blocks.left > 0)
        told << QString("zbiór mówi, że jest pusty, a ma jeszcze %1 pozycji, skasowanych albo zgubionych. Zostały "
                        "pominięte")
                    .arg(blocks.left);
    if (repeated > 0)
        told << QString("pominięto %1 dawnych zapisów pozycji, które są w zbiorze").arg(repeated);
    return told + lostSectors.faults() + doubtful + faults;
}

int OldTable::readableRows()
{
    int rows = 0;
    for (const OldBlockRows &block : plan().blocks)
        rows += block.sure;
    return rows;
}

OldBlockPlan OldTable::plan()
{
    const QString table = m_file.fileName();
    const OldKeyFile keyFile = OldKeyFile::read(table.left(table.lastIndexOf(u'.')) + ".PX", m_ends.blocks);
    return planOldBlocks(
        m_ends, [this](int block) { return headOf(block); }, keyFile);
}

OldBlockHead OldTable::headOf(int number)
{
    return OldBlockHead::read(block(number, OldTableKey::pieceSize), m_rowSize, m_blockSize);
}

qint64 OldTable::placeOf(int number) const
{
    return m_headerSize + qint64(number - 1) * m_blockSize;
}

/// Its first `size` bytes, as they lie in the file.
QByteArray OldTable::stored(int number, int size)
{
    m_file.seek(placeOf(number));
    return m_file.read(size);
}

/// Where a sector was lost there are only zeros, which a password never leaves: made readable they would be noise that
/// passes for rows.
QByteArray OldTable::readable(const QByteArray &onDisk, int number) const
{
    QByteArray readable = m_key.block(onDisk, number);
    constexpr int piece = OldTableKey::pieceSize;
    static const QByteArray lost(piece, '\0');
    for (qsizetype at = 0; m_key.isSet() && at + piece <= readable.size(); at += piece)
        if (QByteArrayView(onDisk).sliced(at, piece) == lost)
            readable.replace(at, piece, lost);
    return readable;
}

QByteArray OldTable::block(int number, int size)
{
    return readable(stored(number, size), number);
}

QMap<QString, QString> oldTablesIn(const QString &folder)
{
    QMap<QString, QString> tables;
    for (const QFileInfo &file : filesMatching(folder + "/*.db")) {
        QString &path = tables[PolishUpperCase(file.completeBaseName())];
        if (path.isEmpty() || QFileInfo(path).lastModified() < file.lastModified())
            path = file.filePath();
    }
    tables.remove("LIDVAR"); // not of that time
    return tables;
}
