#include "engine/field.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/polish.h"
#include "engine/dataset.h"
#include "engine/patterns.h"
#include "engine/values.h"

Field::Field(Dataset &dataset, const ColumnDef &column, Kind kind)
    : displayLabel(column.label), required(column.required), codedValues(column.values), m_dataset(dataset),
      m_name(column.name), m_type(column.type), m_kind(kind), m_size(column.size), m_isRate(column.isRate)
{
    alignment = isNumeric() && codedValues.isEmpty() ? Qt::AlignRight : Qt::AlignLeft;
    readOnly = column.type == FieldType::Autoinc;
}

bool Field::isNumeric() const
{
    return isIntegral(m_type) || m_type == FieldType::Float || m_type == FieldType::Currency;
}

QString Field::label() const
{
    return displayLabel.isEmpty() ? m_name : displayLabel;
}

// --- Reading

QVariant Field::value() const
{
    return m_dataset.fieldValue(*this);
}

QVariant Field::oldValue() const
{
    return m_dataset.storedValue(*this);
}

bool Field::isNull() const
{
    return value().isNull();
}

int Field::asInteger() const
{
    const QVariant now = value();
    return now.isNull() ? 0 : convertedValue(now, FieldType::Integer, 0, m_name).toInt();
}

double Field::asFloat() const
{
    const QVariant now = value();
    return now.isNull() ? 0 : convertedValue(now, FieldType::Float, 0, m_name).toDouble();
}

Currency Field::asCurrency() const
{
    const QVariant now = value();
    return now.isNull() ? Currency() : convertedValue(now, FieldType::Currency, 0, m_name).value<Currency>();
}

QString Field::asString() const
{
    return plainText(value());
}

bool Field::asBoolean() const
{
    const QVariant now = value();
    return !now.isNull() && convertedValue(now, FieldType::Boolean, 0, m_name).toBool();
}

QDate Field::asDate() const
{
    return convertedValue(value(), FieldType::Date, 0, m_name).toDate();
}

QTime Field::asTime() const
{
    return convertedValue(value(), FieldType::Time, 0, m_name).toTime();
}

QDateTime Field::asDateTime() const
{
    return convertedValue(value(), FieldType::DateTime, 0, m_name).toDateTime();
}

QByteArray Field::asBytes() const
{
    const QVariant now = value();
    return now.typeId() == QMetaType::QString ? now.toString().toUtf8() : now.toByteArray();
}

// --- Writing

void Field::setValue(const QVariant &value)
{
    m_dataset.setFieldValue(*this, convertedValue(value, m_type, m_size, m_name));
}

Field &Field::assign(const QVariant &value)
{
    setValue(value);
    return *this;
}

Field &Field::operator=(const Field &other)
{
    return assign(other.value());
}

// --- As text for the user

QString Field::displayText() const
{
    if (isConcealed())
        return displayFormat;
    if (onGetText)
        return onGetText(*this, true);
    const QVariant now = value();
    if (now.isNull())
        return {};
    if (!codedValues.isEmpty())
        return codedValues.value(now.toInt(), plainText(now));
    switch (m_type) {
    case FieldType::Currency: {
        const Currency amount = now.value<Currency>();
        return displayFormat.isEmpty() ? formatByPattern(QStringLiteral(",0.00##"), amount)
                                       : formatByPattern(displayFormat, amount);
    }
    case FieldType::Float:
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
    case FieldType::Autoinc:
        return displayFormat.isEmpty() ? plainText(now) : formatByPattern(displayFormat, now.toDouble());
    case FieldType::Boolean:
        return now.toBool() ? QStringLiteral("Tak") : QStringLiteral("Nie");
    default:
        return plainText(now);
    }
}

QString Field::editText() const
{
    if (onGetText)
        return onGetText(*this, false);
    const QVariant now = value();
    return now.isNull() || codedValues.isEmpty() ? plainText(now) : codedValues.value(now.toInt(), plainText(now));
}

void Field::setText(const QString &text)
{
    if (onSetText) {
        onSetText(*this, text);
        return;
    }
    const QString typed = text.trimmed();
    if (m_type == FieldType::Currency && !m_isRate)
        refuseThirdDecimal(typed);
    if (codedValues.isEmpty() || typed.isEmpty()) {
        setValue(isTextual(m_type) ? text : typed);
        return;
    }
    for (int code = 0; code < codedValues.size(); ++code) {
        if (samePolishText(codedValues[code], typed)) {
            setValue(code);
            return;
        }
    }
    SystemError error(ErrorKind::InvalidValue, QStringLiteral("Invalid value for field '%1': %2").arg(label(), typed));
    error.field = m_name;
    throw error;
}
