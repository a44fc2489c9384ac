#include "base/row.h"

Currency RowValue::asCurrency() const
{
    if (m_value.metaType() == QMetaType::fromType<Currency>())
        return m_value.value<Currency>();
    return Currency::fromDouble(m_value.toDouble()); // whole numbers and texts too
}

QString RowValue::asString() const
{
    const bool amount = m_value.metaType() == QMetaType::fromType<Currency>();
    return amount ? m_value.value<Currency>().toString(0) : m_value.toString();
}

void Row::set(std::initializer_list<std::pair<const char *, QVariant>> values)
{
    for (const auto &[column, value] : values)
        set(QString::fromUtf8(column), value);
}
