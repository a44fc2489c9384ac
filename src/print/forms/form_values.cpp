/*
 * Looks for a box among the given values before asking the row.
 */
#include "print/forms/form_values.h"

QVariant FormValues::operator[](const QString &box) const
{
    if (isBlank())
        return {};
    const auto given = m_given.find(box);
    return given != m_given.end() ? *given : m_row(box);
}
