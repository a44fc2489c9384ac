/*
 * Lets tests write dates as short text, day before month.
 */
#pragma once

#include <QDate>

/// "1.12.2013"; null for ""
inline QDate day(const char *text)
{
    return QDate::fromString(text, "d.M.yyyy");
}
