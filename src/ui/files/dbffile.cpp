#include "ui/files/dbffile.h"

#include "base/clock.h"
#include "engine/dataset.h"
#include "ui/files/dbfvalues.h"
#include <QtEndian>

namespace {

struct Column {
    const Field *field;
    QByteArray name;
    char type;
    uchar length;
    uchar decimals = 0;
};

Column columnFor(const Field &field, const QByteArray &name)
{
    const bool hidden = field.isConcealed();
    if (field.kind() == Field::Kind::Data && field.codedValues.isEmpty() && !hidden)
        switch (field.type()) {
        case FieldType::Smallint:
        case FieldType::Integer:
        case FieldType::Word:
        case FieldType::Autoinc:
            return {&field, name, 'N', 11};
        case FieldType::Currency:
            return {&field, name, 'N', 20, 4};
        case FieldType::Float:
            return {&field, name, 'N', 20, 8};
        case FieldType::Boolean:
            return {&field, name, 'L', 1};
        case FieldType::Date:
            return {&field, name, 'D', 8};
        default:
            break;
        }
    const int size = field.type() == FieldType::Text && field.size() > 0 ? field.size() : 254;
    return {&field, name, 'C', uchar(std::min(size, 254))};
}

QByteArray nameFor(const QString &field, const QList<Column> &others)
{
    QByteArray name;
    for (const QChar letter : withoutPolishLetters(field).toUpper())
        if (name.size() < 10)
            name += letter.unicode() < 128 && letter.isLetterOrNumber() ? letter.toLatin1() : '_';
    const auto taken = [&] {
        return std::any_of(others.begin(), others.end(), [&](const Column &other) { return other.name == name; });
    };
    for (int number = 2; taken(); ++number)
        name = name.left(8) + QByteArray::number(number);
    return name;
}

QByteArray bytesOf(const Column &column)
{
    const Field &field = *column.field;
    const bool asShown = column.type == 'C' && field.type() != FieldType::Memo;
    return dbfBytes({field.name(), column.type, column.length, column.decimals},
                    asShown ? field.displayText() : field.value(), CodePage::Win1250);
}

template <class Number> QByteArray little(Number number)
{
    QByteArray bytes(sizeof number, 0);
    qToLittleEndian(number, bytes.data());
    return bytes;
}

QByteArray head(const QList<Column> &columns, int rows)
{
    quint16 rowSize = 1;
    for (const Column &column : columns)
        rowSize += column.length;
    const QDate today = Clock::today();
    constexpr char windows1250 = char(0xc8);
    QByteArray head{"\x03"};
    head += char(today.year() % 100);
    head += char(today.month());
    head += char(today.day());
    head += little(quint32(rows)) + little(quint16(33 + 32 * columns.size())) + little(rowSize);
    head += QByteArray(17, 0) + windows1250 + QByteArray(2, 0);
    for (const Column &column : columns)
        head += column.name.leftJustified(11, 0) + column.type + QByteArray(4, 0) + char(column.length)
            + char(column.decimals) + QByteArray(14, 0);
    return head + '\r';
}

} // namespace

QByteArray dbfFile(const Dataset &rows, const QStringList &fields, const std::function<void(int row)> &onRow)
{
    QList<Column> columns;
    for (const QString &name : fields)
        if (const Field *field = rows.findField(name))
            columns.append(columnFor(*field, nameFor(name, columns)));
    const int count = rows.recordCount();
    QByteArray file = head(columns, count);
    for (int row = 0; row < count; ++row) {
        {
            const RowPeek peek(rows, row);
            file += ' '; // not deleted
            for (const Column &column : columns)
                file += bytesOf(column);
        }
        if (onRow)
            onRow(row);
    }
    return file + '\x1a';
}
