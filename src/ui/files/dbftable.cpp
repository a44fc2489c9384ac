/*
 * Keeps the whole file in memory and serves it as a dataset: the head gives the sizes, the
 * descriptions give each column its place, and each row is a record number in `m_records`. The
 * steps of `openRows` must keep their order, since each uses what the earlier ones worked out.
 * Reading decodes the bytes on demand. Writing changes a copy, which `store` puts in place of the
 * file and then of the bytes in memory.
 */
#include "ui/files/dbftable.h"

#include "base/errors.h"
#include "base/files.h"
#include "core/exceptions.h"
#include "engine/values.h"
#include <QFileInfo>
#include <QtEndian>

namespace {

/// Places in the head of the file. Behind it each column is described in as many bytes as the head has.
enum Head { Version = 0, Count = 4, HeadSize = 8, RecordSize = 10, Encrypted = 15, Flags = 28, Page = 29, Size = 32 };
enum Description { NameSize = 11, Type = 11, Length = 16, Decimals = 17, ColumnFlags = 18 };

constexpr char deleted = '*';
constexpr char endOfColumns = '\r';
constexpr char endOfFile = '\x1a';

bool isVisualFoxPro(const QByteArray &file)
{
    return QByteArrayView("\x30\x31\x32").contains(file[Version]);
}

bool isFoxPro(const QByteArray &file)
{
    return isVisualFoxPro(file) || QByteArrayView("\xf5\xfb").contains(file[Version]);
}

/// dBase III and IV tell their level in the three lowest bits; level 7 describes its columns in another way.
QByteArray readDbf(const QString &file)
{
    if (const QFileInfo found(findPath(file)); !found.isFile())
        throw Error("Nie znaleziono pliku " + file);
    const QByteArray bytes = readFile(file);
    if (bytes.size() < Size || ((bytes[Version] & 7) != 3 && !isFoxPro(bytes)))
        throw Error("Plik " + file + " nie jest plikiem dBase III, dBase IV ani FoxPro.");
    if (bytes[Encrypted] == 1)
        throw Error("Plik " + file + " jest zaszyfrowany.");
    return bytes;
}

} // namespace

// `m_memos` is built from `m_file` and from the version in `m_bytes`, so both must stay declared
// before it. `readDbf` has by then made sure of a full head of 32 bytes, on which `markedPage`
// relies.
DbfTable::DbfTable(const QString &file, CodePage page)
    : m_file(findPath(file)), m_bytes(readDbf(file)), m_page(page), m_memos(m_file, isFoxPro(m_bytes))
{
    if (markedPage() == CodePage::Mazovia)
        m_page = CodePage::Mazovia;
    open();
}

std::optional<CodePage> DbfTable::markedPage() const
{
    switch (uchar(m_bytes[Page])) {
    case 0xc8:
        return CodePage::Win1250;
    case 0x23: // Polish
    case 0x64: // East European
        return CodePage::Cp852;
    case 0x69:
        return CodePage::Mazovia;
    default:
        return {};
    }
}

// --- Opening ---------------------------------------------------------------------------------------------------------

void DbfTable::damaged() const
{
    throw Error("Plik " + m_file + " jest niekompletny lub uszkodzony.");
}

void DbfTable::openRows()
{
    // `closeRows` keeps columns and records, so running these steps again on reopening would
    // append them all a second time.
    if (!fields().empty())
        return;
    readHead();
    readColumns();
    placeColumns();
    addFields();
    findRecords();
}

void DbfTable::readHead()
{
    m_headSize = qFromLittleEndian<quint16>(m_bytes.constData() + HeadSize);
    m_recordSize = qFromLittleEndian<quint16>(m_bytes.constData() + RecordSize);
    m_stored = qFromLittleEndian<qint32>(m_bytes.constData() + Count);
    // The end of the last record must lie within the file: with a head of 97 bytes and 3 records
    // of 20, `startOf(3)` is 157, so 157 bytes are the least. Later code reads records below
    // `m_stored` without checking again.
    if (m_stored < 0 || startOf(m_stored) > m_bytes.size())
        damaged();
}

void DbfTable::readColumns()
{
    constexpr int mayBeNull = 2;
    int bit = 0;
    for (int at = Size; at + Size <= m_headSize && m_bytes.at(at) != endOfColumns; at += Size) {
        const char *const described = m_bytes.constData() + at;
        Column column;
        // A name that fills all eleven bytes has no zero behind it, hence the bounded length.
        column.name = decode({described, qsizetype(qstrnlen(described, NameSize))}, m_page).simplified();
        column.type = described[Type];
        column.length = uchar(described[Length]);
        column.decimals = uchar(described[Decimals]);
        // Bits are handed out in the order of the columns, and a column can take two, the short
        // one first. If the first column is a V that may be null, it gets bits 0 and 1, and the
        // next one that may be null gets 2.
        if (isVisualFoxPro(m_bytes) && (column.type == 'V' || column.type == 'Q'))
            column.shortBit = bit++;
        if (isVisualFoxPro(m_bytes) && (described[ColumnFlags] & mayBeNull))
            column.nullBit = bit++;
        m_columns.append(column);
    }
}

/// A record is the sign that deletes it, then its columns. Clipper keeps the high byte of a long text's length in place
/// of its decimals.
void DbfTable::placeColumns()
{
    int plainSize = 1;
    for (const Column &column : m_columns)
        plainSize += column.length;
    int offset = 1;
    for (Column &column : m_columns) {
        // Decimals count as a high byte only when the plain lengths don't fill the record. Length
        // 44 with decimals 1 then means 44 + 256 = 300 bytes.
        if (column.type == 'C' && plainSize < m_recordSize)
            column.length += 256 * column.decimals;
        column.offset = std::exchange(offset, offset + column.length);
        // `offset` is already the end of this column here, and it may equal the record's size but
        // not pass it. This keeps the slices in `exactValue` inside the record.
        if (column.length == 0 || column.name.isEmpty() || offset > m_recordSize)
            damaged();
        if (column.type == '0')
            m_flags = column;
    }
    // The flags take up room in the record, so they can go only after all offsets are known. From
    // here on the indexes in `m_columns` are final, and the fields refer to them.
    m_columns.removeIf([](const Column &column) { return column.type == '0'; });
    if (m_columns.isEmpty())
        damaged();
}

/// Programs that cut names to ten letters leave some of them equal: the later ones get a number.
void DbfTable::addFields()
{
    QHash<QString, int> times;
    for (int i = 0; i < m_columns.size(); ++i) {
        Column &column = m_columns[i];
        if (const int time = ++times[foldedName(column.name)]; time > 1)
            column.name += " (" + QString::number(time) + ')';
        Field &field = addDataField(column.definition(), i);
        // `writeRow` doesn't change the bits of an existing record, so a value typed over a null
        // would still be read as null.
        field.readOnly = !isWritable(column) || column.nullBit >= 0;
        if (field.type() == FieldType::Float && column.decimals > 0)
            field.displayFormat = "0." + QString(std::min(column.decimals, 8), u'0');
    }
}

void DbfTable::findRecords()
{
    // Deleted records stay in the file but get no row, so the two numberings drift apart: if
    // record 1 of 0 to 2 is deleted, row 1 is record 2.
    for (int record = 0; record < m_stored; ++record)
        if (const char sign = m_bytes.at(startOf(record)); sign == ' ' || sign == '\0')
            m_records.append(record);
        else if (sign != deleted) // the records don't begin where the head says
            damaged();
}

// --- Reading ---------------------------------------------------------------------------------------------------------

bool DbfTable::isFlagged(int record, int bit) const
{
    // A column without a bit has -1 and a file without flags has a length of 0; neither is
    // flagged. Bit 10 is found in the second byte, shifted by 2.
    return bit >= 0 && bit / 8 < m_flags.length
        && (m_bytes.at(startOf(record) + m_flags.offset + bit / 8) >> bit % 8 & 1);
}

QVariant DbfTable::exactValue(int row, const Field &field) const
{
    const int record = m_records[row];
    const Column &column = m_columns[field.column()];
    QByteArrayView bytes = QByteArrayView(m_bytes).sliced(startOf(record) + column.offset, column.length);
    if (isFlagged(record, column.nullBit))
        return {};
    // The last byte of a shortened text holds its real length: "Jan" in a column of 20 has a 3
    // there. The minimum keeps a corrupt length from reaching past the column.
    if (isFlagged(record, column.shortBit))
        bytes.truncate(std::min<int>(uchar(bytes.back()), column.length));
    try {
        return column.type == 'M' ? decode(m_memos.text(bytes), m_page) : dbfValue(column, bytes, m_page);
    } catch (const Error &error) {
        throw Error("Rekord " + QString::number(row + 1) + ", pole " + column.name + ": " + reasonOf(error));
    }
}

QVariant DbfTable::rowValue(int row, const Field &field) const
try {
    return convertedValue(exactValue(row, field), field.type(), 0, field.name());
} catch (const Error &) {
    return {};
}

Bookmark DbfTable::rowBookmark(int row) const
{
    // The record number serves as the mark because a delete moves no record, whereas the rows
    // behind it shift. `rowOf` gives -1 once the record has lost its row.
    return {{m_records[row]}};
}

int DbfTable::rowOf(const Bookmark &mark) const
{
    return mark.isNull() ? -1 : int(m_records.indexOf(mark.key.first().toInt()));
}

int DbfTable::find(const QString &fields, const QVariantList &values, LocateOptions options)
{
    return findByValues(fields, values, options);
}

// --- Changing --------------------------------------------------------------------------------------------------------

bool DbfTable::canModify() const
{
    constexpr int indexed = 1;
    return !(m_bytes[Flags] & indexed);
}

void DbfTable::store(const QByteArray &bytes)
{
    // The new bytes are built on those read earlier, so storing them over a file that has changed
    // since would undo the other program's work.
    if (readFile(m_file) != m_bytes)
        throw Error("Plik " + m_file + " został w tym czasie zmieniony przez inny program.");
    replaceFile(m_file, bytes);
    m_bytes = bytes;
}

/// A new record stands behind the last one.
void DbfTable::writeRow()
{
    const bool isNew = state() == DatasetState::Insert;
    const qsizetype start = startOf(isNew ? m_stored : m_records[recNo() - 1]);
    QByteArray bytes = m_bytes;
    if (isNew) {
        // This drops whatever stood behind the last record, such as the old end sign. The blanks
        // mark the new record as not deleted and leave its texts, numbers and dates empty.
        bytes = bytes.left(start) + QByteArray(m_recordSize, ' ') + endOfFile;
        qToLittleEndian(qint32(m_stored + 1), bytes.data() + Count);
        // The flags are no longer in `m_columns` and have to be added for this. In a file without
        // them `m_flags` is a plain C column, which is skipped as writable. Zero bytes mean no
        // memo and no moment.
        for (const Column &column : m_columns + QList{m_flags})
            if (!isWritable(column) && column.length != 10) // binary; ten bytes hold the digits of a memo's place
                std::fill_n(bytes.data() + start + column.offset, column.length, '\0');
    }
    for (const Field *field : changedFields()) {
        const Column &column = m_columns[field->column()];
        // `dbfBytes` gives exactly `column.length` bytes, so the columns behind stay in place.
        bytes.replace(start + column.offset, column.length, dbfBytes(column, field->value(), m_page));
    }
    store(bytes);
}

int DbfTable::placeWritten()
{
    if (state() != DatasetState::Insert)
        return recNo() - 1;
    // The count grows only now: `writeRow` needed the old one to find the place of the new record,
    // and a failed `store` must leave it as it was.
    m_records.append(m_stored++);
    return recordCount() - 1;
}

void DbfTable::deleteRow(int row)
{
    QByteArray bytes = m_bytes;
    bytes[startOf(m_records[row])] = deleted;
    store(bytes);
}

void DbfTable::dropDeleted(int row)
{
    // The row may go only after `deleteRow`, which finds the record through it.
    m_records.removeAt(row);
}
