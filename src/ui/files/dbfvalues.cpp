/*
 * Turns the bytes of one column into a value and back. `typeOf` decides what a column holds, and
 * sends I, Y, B and T columns of an unexpected length to Blob; `dbfValue` refuses these first,
 * which keeps the fixed-size reads within the bytes. The helpers then answer in three ways: a
 * value, a null `QVariant` for a blank, or an empty optional for nonsense, which `dbfValue` turns
 * into an error. `dbfBytes` fills the column to its exact length.
 */
#include "ui/files/dbfvalues.h"

#include "base/currency.h"
#include "base/errors.h"
#include <QDateTime>
#include <QRegularExpression>
#include <QtEndian>
#include <cmath>

static FieldType typeOf(const DbfColumn &column)
{
    switch (column.type) {
    case 'C':
    case 'V':
        return FieldType::Text;
    case 'N':
        // Nine digits fit in 32 bits and four in 16, as 999999999 is below 2147483647 and 9999
        // below 32767. A column of ten could overflow and becomes a Float.
        if (column.decimals > 0 || column.length > 9)
            return FieldType::Float;
        return column.length > 4 ? FieldType::Integer : FieldType::Smallint;
    case 'F':
        return FieldType::Float;
    case 'L':
        return FieldType::Boolean;
    case 'D':
        return FieldType::Date;
    case 'M':
        return FieldType::Memo;
    case 'I':
        return column.length == 4 ? FieldType::Integer : FieldType::Blob;
    case 'Y':
        return column.length == 8 ? FieldType::Currency : FieldType::Blob;
    case 'B': // with ten bytes it is dBase's binary memo
        return column.length == 8 ? FieldType::Float : FieldType::Blob;
    case 'T':
        return column.length == 8 ? FieldType::DateTime : FieldType::Blob;
    default:
        return FieldType::Blob;
    }
}

ColumnDef DbfColumn::definition() const
{
    const FieldType kind = typeOf(*this);
    return {name, kind, kind == FieldType::Text ? length : 0};
}

// --- Reading ---------------------------------------------------------------------------------------------------------

/// Without what fills the column behind it: blanks, or a zero byte and anything.
static QString textOf(QByteArrayView bytes, CodePage page)
{
    if (const qsizetype end = bytes.indexOf('\0'); end >= 0)
        bytes.truncate(end);
    while (bytes.endsWith(' '))
        bytes.chop(1);
    return decode(bytes, page);
}

static std::optional<QVariant> ifFinite(double number)
{
    return std::isfinite(number) ? std::optional<QVariant>(number) : std::nullopt;
}

static std::optional<QVariant> numberOf(QString text)
{
    static const QRegularExpression exact(R"(^[-+]?\d*(\.\d{0,4}0*)?$)");
    text.replace(u',', u'.');
    if (text == ".") // an empty number of older programs
        return QVariant();
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    if (!isNumber)
        return {};
    if (!exact.match(text).hasMatch())
        return ifFinite(number);
    const auto amount = Currency::fromText(text);
    return amount ? QVariant::fromValue(*amount) : QVariant(text); // an account keeps all its digits
}

static std::optional<QVariant> dateOf(const QString &text)
{
    if (text == "00000000")
        return QVariant();
    const int number = text.size() == 8 ? text.toInt() : 0;
    // 20240229 splits into 20240229 / 10000 = 2024, 202402 % 100 = 2 and 20240229 % 100 = 29. Text
    // that is no number gives 0 and is refused.
    const QDate date(number / 10000, number / 100 % 100, number % 100);
    return number > 0 && date.isValid() ? std::optional<QVariant>(date) : std::nullopt;
}

static std::optional<QVariant> truthOf(const QString &text)
{
    if (text == "?")
        return QVariant();
    // The order of the letters matters: T and Y stand at 0 and 1 and are true, F and N at 2 and 3
    // and are false.
    const int place = text.size() == 1 ? int(QString("TYFN").indexOf(text.toUpper())) : -1;
    return place >= 0 ? std::optional<QVariant>(place < 2) : std::nullopt;
}

/// The Julian day, then milliseconds, of which FoxPro often loses the last.
static std::optional<QVariant> momentOf(QByteArrayView bytes)
{
    const auto day = qFromLittleEndian<quint32>(bytes.data());
    // Eight blanks need a test of their own, since read as a number they give a day other than 0.
    if (day == 0 || bytes == "        ")
        return QVariant();
    const QDate date = QDate::fromJulianDay(day);
    const auto milliseconds = qFromLittleEndian<quint32>(bytes.data() + 4);
    if (date.year() < 1 || date.year() > 9999 || milliseconds >= 86'400'000)
        return {};
    // Rounds to whole seconds: 35,999,999 ms becomes 36,000 s, which is 10:00:00. From 86,399,500
    // ms on this would give 86,400 s, which `addSecs` wraps to midnight of the same day, hence the
    // limit.
    return QDateTime(date, QTime(0, 0).addSecs(std::min(int(milliseconds + 500) / 1000, 86'399)));
}

/// Nothing for bytes that make no sense.
static std::optional<QVariant> valueOf(const DbfColumn &column, QByteArrayView bytes, CodePage page)
{
    switch (column.type) {
    case 'I':
        return qFromLittleEndian<qint32>(bytes.data());
    case 'Y':
        return QVariant::fromValue(Currency::fromRaw(qFromLittleEndian<qint64>(bytes.data())));
    case 'B':
        return ifFinite(qFromLittleEndian<double>(bytes.data()));
    case 'T':
        return momentOf(bytes);
    default:
        break;
    }
    const QString text = textOf(bytes, page);
    if (text.trimmed().isEmpty())
        return QVariant();
    switch (column.type) {
    case 'N':
    case 'F':
        return numberOf(text.trimmed());
    case 'D':
        return dateOf(text);
    case 'L':
        return truthOf(text);
    default:
        return text;
    }
}

QVariant dbfValue(const DbfColumn &column, QByteArrayView bytes, CodePage page)
{
    if (typeOf(column) == FieldType::Blob)
        throw Error("Nie można odczytać danych tego typu.");
    // A blank comes as an optional that holds a null `QVariant`, so it is returned here; only an
    // empty optional goes on to the error.
    if (const auto value = valueOf(column, bytes, page))
        return *value;
    const QString text = textOf(bytes, page).trimmed();
    const bool legible = std::all_of(text.begin(), text.end(), [](QChar c) { return c.isPrint(); });
    throw Error(legible && isWritable(column) ? "Niedozwolona wartość: " + text : QString("Niedozwolona wartość."));
}

// --- Writing ---------------------------------------------------------------------------------------------------------

bool isWritable(const DbfColumn &column)
{
    return QByteArrayView("CNFLD").contains(column.type);
}

static QByteArray numberBytes(const DbfColumn &column, const QVariant &value)
{
    // An amount has four decimals at most, so it is rounded to no more than these, though the text
    // gets as many as the column asks for.
    const QByteArray digits = value.metaType() == QMetaType::fromType<Currency>()
        ? value.value<Currency>().rounded(std::min(column.decimals, 4)).toString(column.decimals).toLatin1()
        : QByteArray::number(value.toDouble(), 'f', column.decimals);
    // Too long a number gets a second try without its trailing zeros: in a column of 8 with 2
    // decimals, 1234567 is first "1234567.00", ten characters, and then "1234567", which fits.
    // 1234567.89 stays too long and throws.
    const QByteArray text = digits.size() <= column.length ? digits : QByteArray::number(digits.toDouble(), 'g', 12);
    if (text.size() > column.length)
        throw Error("Liczba nie mieści się w polu " + column.name + '.');
    return text.rightJustified(column.length);
}

QByteArray dbfBytes(const DbfColumn &column, const QVariant &value, CodePage page)
{
    QByteArray bytes;
    // Blanks are what `valueOf` reads back as null.
    if (value.isNull())
        return QByteArray(column.length, ' ');
    if (column.type == 'N' || column.type == 'F')
        return numberBytes(column, value);
    if (column.type == 'L')
        bytes = value.toBool() ? "T" : "F";
    else if (column.type == 'D')
        bytes = value.toDate().toString("yyyyMMdd").toLatin1();
    else
        bytes = encode(value.toString(), page);
    return bytes.leftJustified(column.length, ' ', true);
}
