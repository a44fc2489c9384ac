/*
 * Carries values between SQLite and the program's field types. On the way in, convertedValue()
 * first brings any input to the type of its field or throws an error that names the field, and
 * bindValue() then binds the result by the type it has by now. On the way out, readValue() makes a
 * QVariant by the field's type, while the functions that take a Statement read the same storage
 * without one. Both directions must agree on that storage: dates and times are ISO text, money is
 * a floating number, and a missing value is NULL.
 */
#include "engine/values.h"

#include "base/currency.h"
#include "base/errors.h"
#include "base/formats.h"
#include "engine/typedcolumns.h"
#include <QDateTime>
#include <cmath>
#include <sqlite3.h>

namespace {

QString textOf(sqlite3_stmt *statement, int column)
{
    // The text is fetched before its length: sqlite3_column_text() may convert the value to UTF-8,
    // and sqlite3_column_bytes() then counts the bytes of that form. A NULL gives no pointer and
    // length 0, thus an empty string.
    const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(statement, column));
    return QString::fromUtf8(text, sqlite3_column_bytes(statement, column));
}

/// The digits of an ISO date or time; -1 when there is something else.
int digits(const char *text, int count)
{
    // Used with fixed widths, so "05" gives 5 and "5-" gives -1. As a month, day, hour or minute,
    // -1 makes the QDate or QTime invalid.
    int number = 0;
    for (int i = 0; i < count; ++i) {
        if (text[i] < '0' || text[i] > '9')
            return -1;
        number = number * 10 + (text[i] - '0');
    }
    return number;
}

} // namespace

// Reads places 0, 5 and 8 of "2024-03-05" and ignores what follows, so a date with a time gives
// its date. The length is tested first because a NULL column comes with a null pointer and length
// 0.
QDate isoDate(const char *text, int length)
{
    return length < 10 ? QDate() : QDate(digits(text, 4), digits(text + 5, 2), digits(text + 8, 2));
}

namespace {

QTime isoTime(const char *text, int length)
{
    // "13:05" gets 0 seconds, and a fraction behind the seconds is ignored.
    return length < 5 ? QTime() : QTime(digits(text, 2), digits(text + 3, 2), length >= 8 ? digits(text + 6, 2) : 0);
}

QVariant readMoment(sqlite3_stmt *statement, int column, FieldType type)
{
    const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(statement, column));
    const int length = sqlite3_column_bytes(statement, column);
    if (type == FieldType::Time)
        return isoTime(text, length);
    const QDate date = isoDate(text, length);
    if (!date.isValid())
        return {};
    if (type == FieldType::Date)
        return date;
    // The time starts at place 11, behind the date and one separator. "2024-03-05" alone has 10
    // characters and means midnight.
    return QDateTime(date, length > 11 ? isoTime(text + 11, length - 11) : QTime(0, 0));
}

/// Binds "2024-03-05", "13:05:07" or both. Qt's own formatting takes longer than SQLite needs for the whole row.
int bindMoment(sqlite3_stmt *statement, int place, QDate date, QTime time)
{
    // The longest text, "2024-03-05 13:05:07", has 19 characters. No closing zero is written,
    // since the length goes to SQLite with the text.
    char text[20];
    int length = 0;
    const auto put = [&](int number, int width, char before) {
        // The separator is left out at the start, so a time without a date begins with its hour
        // and not with a blank.
        if (length > 0)
            text[length++] = before;
        // Filled from the right, which gives the leading zeros: 5 in width 2 becomes "05".
        for (int i = width - 1; i >= 0; --i, number /= 10)
            text[length + i] = char('0' + number % 10);
        length += width;
    };
    if (date.isValid()) {
        put(date.year(), 4, 0);
        put(date.month(), 2, '-');
        put(date.day(), 2, '-');
    }
    if (time.isValid()) {
        put(time.hour(), 2, ' ');
        put(time.minute(), 2, ':');
        put(time.second(), 2, ':');
    }
    // With neither part valid nothing was written, and the field becomes NULL. SQLITE_TRANSIENT
    // makes SQLite copy the text, as the buffer ends with this call.
    return length == 0 ? sqlite3_bind_null(statement, place)
                       : sqlite3_bind_text(statement, place, text, length, SQLITE_TRANSIENT);
}

[[noreturn]] void refuse(ErrorKind kind, const QString &text, const QString &fieldName)
{
    SystemError error(kind, text);
    error.field = fieldName;
    throw error;
}

qint64 toInteger(const QVariant &value, const QString &fieldName)
{
    switch (value.typeId()) {
    case QMetaType::QString: {
        const QString text = value.toString().trimmed();
        bool ok = false;
        const qint64 number = text.toLongLong(&ok);
        if (!ok)
            refuse(ErrorKind::InvalidInteger,
                   u'\'' + text + QStringLiteral("' is not a valid integer value for field '") + fieldName + u'\'',
                   fieldName);
        return number;
    }
    case QMetaType::Double:
    case QMetaType::Float: {
        const double number = value.toDouble();
        // Up to 9e15, just below 2^53, a double still holds every whole number exactly. Larger
        // ones, infinity and NaN leave the switch and end as a type mismatch.
        if (!std::isfinite(number) || std::fabs(number) > 9e15)
            break;
        // Halves go away from zero: 2.5 gives 3 and -2.5 gives -3.
        return std::llround(number);
    }
    default:
        // Rounded to whole units first, because the division by the scale would just cut the
        // fraction off.
        if (value.canConvert<Currency>() && value.metaType() == QMetaType::fromType<Currency>())
            return value.value<Currency>().rounded(0).raw() / Currency::scale;
        if (value.canConvert<qint64>())
            return value.toLongLong();
    }
    refuse(ErrorKind::TypeMismatch, QStringLiteral("Type mismatch for field '") + fieldName + u'\'', fieldName);
}

QVariant toRangedInteger(const QVariant &value, FieldType type, const QString &fieldName)
{
    const qint64 number = toInteger(value, fieldName);
    // 40000 is refused for a Smallint and fits a Word; the other integer types get the range of
    // int. The test must precede the cast to int below, which could otherwise change the number.
    const auto [least, greatest] = type == FieldType::Smallint ? std::pair<qint64, qint64>(-32768, 32767)
        : type == FieldType::Word                              ? std::pair<qint64, qint64>(0, 65535)
                                                               : std::pair<qint64, qint64>(INT_MIN, INT_MAX);
    if (number < least || number > greatest)
        refuse(ErrorKind::InvalidValue,
               QStringLiteral("Invalid value for field '%1': %2 (%3 - %4)")
                   .arg(fieldName, QString::number(number), QString::number(least), QString::number(greatest)),
               fieldName);
    return int(number);
}

Currency toCurrency(const QVariant &value, const QString &fieldName)
{
    if (value.metaType() == QMetaType::fromType<Currency>())
        return value.value<Currency>();
    if (value.typeId() == QMetaType::QString) {
        if (const auto amount = Currency::fromText(value.toString()))
            return *amount;
        refuse(ErrorKind::InvalidFloat,
               u'\'' + value.toString() + QStringLiteral("' is not a valid floating point value for field '")
                   + fieldName + u'\'',
               fieldName);
    }
    if (value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Float)
        return Currency::fromDouble(value.toDouble());
    return Currency::fromRaw(toInteger(value, fieldName) * Currency::scale);
}

QVariant toDouble(const QVariant &value, const QString &fieldName)
{
    // Taken before toInteger() at the end, which would round the fraction away.
    if (value.metaType() == QMetaType::fromType<Currency>())
        return value.value<Currency>().toDouble();
    if (value.typeId() == QMetaType::QString) {
        bool ok = false;
        // "1 234,5" is read as 1234.5. What still fails, such as "1.234,5" with its two points
        // after the change, goes to toCurrency(), which refuses it with the field's name if it
        // can't read it either.
        const double number = value.toString().trimmed().remove(u' ').replace(u',', u'.').toDouble(&ok);
        return ok ? QVariant(number) : QVariant(toCurrency(value, fieldName).toDouble());
    }
    if (value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Float)
        return value.toDouble();
    return double(toInteger(value, fieldName));
}

QVariant toMoment(const QVariant &value, FieldType type, const QString &fieldName)
{
    // A date can fill a date with time, but not a time, and a time can't fill a date: these leave
    // the switch and are refused. Invalid dates and times become null where their type fits.
    switch (value.typeId()) {
    case QMetaType::QDate:
        if (!value.toDate().isValid())
            return {};
        if (type == FieldType::Date)
            return value;
        if (type == FieldType::DateTime)
            return value.toDate().startOfDay();
        break;
    case QMetaType::QDateTime:
        if (!value.toDateTime().isValid())
            return {};
        return type == FieldType::Date ? QVariant(value.toDate())
            : type == FieldType::Time  ? QVariant(value.toTime())
                                       : value;
    case QMetaType::QTime:
        if (type == FieldType::Time)
            return value.toTime().isValid() ? value : QVariant();
        break;
    case QMetaType::QString: {
        const QString text = value.toString().trimmed();
        if (type == FieldType::Date)
            return parseDate(text);
        const int blank = int(text.indexOf(u' '));
        // "2024-03-05 8:15" is split at the first blank into date and clock. Without a blank the
        // clock is midnight, and left(-1) below gives the whole text as the date.
        const QString clock = type == FieldType::Time ? text : blank < 0 ? QStringLiteral("0:00") : text.mid(blank + 1);
        QTime time = QTime::fromString(clock, QStringLiteral("H:m:s"));
        if (!time.isValid())
            time = QTime::fromString(clock, QStringLiteral("H:m"));
        if (!time.isValid())
            refuse(ErrorKind::InvalidDate, u'\'' + text + QStringLiteral("' is not a valid time"), fieldName);
        return type == FieldType::Time ? QVariant(time) : QVariant(QDateTime(parseDate(text.left(blank)), time));
    }
    default:
        break;
    }
    refuse(ErrorKind::TypeMismatch, QStringLiteral("Type mismatch for field '") + fieldName + u'\'', fieldName);
}

// Never refuses: text other than the four words below is false. So the number 2 gives true, but
// the text "2" gives false.
QVariant toBoolean(const QVariant &value)
{
    if (value.typeId() != QMetaType::QString)
        return value.metaType() == QMetaType::fromType<Currency>() ? !value.value<Currency>().isZero() : value.toBool();
    const QString text = value.toString().trimmed().toLower();
    return text == QLatin1String("true") || text == QLatin1String("tak") || text == QLatin1String("1")
        || text == QLatin1String("t");
}

} // namespace

// These types go through toRangedInteger(), and readValue() lists the same ones to read them as
// int. A new integer type has to be added in both places.
bool isIntegral(FieldType type)
{
    return type == FieldType::Smallint || type == FieldType::Integer || type == FieldType::Word
        || type == FieldType::Autoinc;
}

bool isTextual(FieldType type)
{
    return type == FieldType::Text || type == FieldType::Memo || type == FieldType::FormattedMemo;
}

QVariant readValue(sqlite3_stmt *statement, int column, FieldType type)
{
    // Asked before the value is read, since SQLite leaves the type undefined after a conversion.
    // Without this test a NULL number would come out as 0.
    if (sqlite3_column_type(statement, column) == SQLITE_NULL)
        return {};
    switch (type) {
    case FieldType::Text:
    case FieldType::Memo:
    case FieldType::FormattedMemo:
        return textOf(statement, column);
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
    case FieldType::Autoinc:
        return sqlite3_column_int(statement, column);
    case FieldType::Boolean:
        return sqlite3_column_int(statement, column) != 0;
    case FieldType::Float:
        return sqlite3_column_double(statement, column);
    case FieldType::Currency:
        return QVariant::fromValue(Currency::nearest(sqlite3_column_double(statement, column)));
    case FieldType::Date:
    case FieldType::Time:
    case FieldType::DateTime:
        return readMoment(statement, column, type);
    case FieldType::Graphic:
    case FieldType::Blob:
    case FieldType::Bytes:
        // QByteArray copies the bytes, which SQLite keeps just until the next step or reset.
        return QByteArray(static_cast<const char *>(sqlite3_column_blob(statement, column)),
                          sqlite3_column_bytes(statement, column));
    }
    return {};
}

// Goes by the type of the value and knows nothing of the field, so the value should have passed
// convertedValue() before. It gives back SQLite's result code and throws nothing itself; a type
// without a case binds nothing and gives SQLITE_MISMATCH.
int bindValue(sqlite3_stmt *statement, int place, const QVariant &value)
{
    const auto bindText = [&](const QString &text) {
        const QByteArray utf8 = text.toUtf8();
        // Copied by SQLite, because utf8 is gone when the lambda returns.
        return sqlite3_bind_text(statement, place, utf8.constData(), int(utf8.size()), SQLITE_TRANSIENT);
    };
    switch (value.typeId()) {
    case QMetaType::UnknownType:
        return sqlite3_bind_null(statement, place);
    case QMetaType::Bool:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Short:
    case QMetaType::Long:
    case QMetaType::LongLong:
        return sqlite3_bind_int64(statement, place, value.toLongLong());
    case QMetaType::Double:
    case QMetaType::Float:
        return sqlite3_bind_double(statement, place, value.toDouble());
    case QMetaType::QString:
        return bindText(value.toString());
    case QMetaType::QByteArray: {
        const QByteArray bytes = value.toByteArray();
        return sqlite3_bind_blob(statement, place, bytes.constData(), int(bytes.size()), SQLITE_TRANSIENT);
    }
    case QMetaType::QDate:
        return bindMoment(statement, place, value.toDate(), {});
    case QMetaType::QTime:
        return bindMoment(statement, place, {}, value.toTime());
    case QMetaType::QDateTime: {
        const QDateTime moment = value.toDateTime();
        return moment.isValid() ? bindMoment(statement, place, moment.date(), moment.time())
                                : sqlite3_bind_null(statement, place);
    }
    default:
        if (value.metaType() == QMetaType::fromType<Currency>())
            return sqlite3_bind_double(statement, place, value.value<Currency>().toDouble());
        return SQLITE_MISMATCH;
    }
}

QVariant convertedValue(const QVariant &value, FieldType type, int size, const QString &fieldName)
{
    if (!value.isValid() || value.isNull())
        return {};
    const bool isText = value.typeId() == QMetaType::QString;
    // Blank text clears a number, date or other non-text field instead of failing as a bad number.
    // In a text field blanks are kept.
    if (isText && !isTextual(type) && value.toString().trimmed().isEmpty())
        return {};
    if (isTextual(type)) {
        QString text = isText ? value.toString() : plainText(value);
        // Cut without an error, and after the conversion: 12.5 in a field of size 3 keeps "12" and
        // the decimal point. A memo is not cut, nor is a field of size 0.
        if (type == FieldType::Text && size > 0)
            text.truncate(size);
        // Empty text is stored as null, so a field has one empty state and not two.
        return text.isEmpty() ? QVariant() : QVariant(text);
    }
    if (isIntegral(type))
        return toRangedInteger(value, type, fieldName);
    switch (type) {
    case FieldType::Boolean:
        return toBoolean(value);
    case FieldType::Float:
        return toDouble(value, fieldName);
    case FieldType::Currency:
        return QVariant::fromValue(toCurrency(value, fieldName));
    case FieldType::Date:
    case FieldType::Time:
    case FieldType::DateTime:
        return toMoment(value, type, fieldName);
    default: {
        const QByteArray bytes = isText ? value.toString().toUtf8() : value.toByteArray();
        return bytes.isEmpty() ? QVariant() : QVariant(bytes);
    }
    }
}

QString plainText(const QVariant &value)
{
    const auto withPoint = [](QString number) { return number.replace(u'.', formats().decimalPoint); };
    switch (value.typeId()) {
    case QMetaType::UnknownType:
        return {};
    case QMetaType::Bool:
        return value.toBool() ? QStringLiteral("True") : QStringLiteral("False");
    case QMetaType::Double:
    case QMetaType::Float:
        // 15 digits hide the noise of binary fractions: 0.1 + 0.2 gives 0.3 and not
        // 0.30000000000000004.
        return withPoint(QString::number(value.toDouble(), 'g', 15));
    case QMetaType::QDate:
        return formatDate(value.toDate());
    case QMetaType::QTime:
        return value.toTime().toString(formats().time);
    case QMetaType::QDateTime:
        return formatDateTime(value.toDateTime());
    default:
        if (value.metaType() == QMetaType::fromType<Currency>())
            return withPoint(value.value<Currency>().toString(0));
        return value.toString();
    }
}

// Tells NULL from an empty text or an amount of 0, which the functions below can't. It has to be
// asked before them for the same column, because their reading may convert the value.
bool isNullAt(const Statement &row, int column)
{
    return sqlite3_column_type(row.handle(), column) == SQLITE_NULL;
}

QString textAt(const Statement &row, int column)
{
    return textOf(row.handle(), column);
}

QDate dateAt(const Statement &row, int column)
{
    const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(row.handle(), column));
    return isoDate(text, sqlite3_column_bytes(row.handle(), column));
}

Currency amountAt(const Statement &row, int column)
{
    // SQLite reads NULL as 0.0 here, which gives the 0 promised for null.
    return Currency::nearest(sqlite3_column_double(row.handle(), column));
}
