#pragma once

#include "engine/catalogue.h"
#include <QVariant>

struct sqlite3_stmt;

// Values on their way between the file, C++ and text.

/// A value of the statement's current row in the type's own C++ type; null for null.
QVariant readValue(sqlite3_stmt *statement, int column, FieldType type);
int bindValue(sqlite3_stmt *statement, int place, const QVariant &value); ///< answers SQLite's result

QDate isoDate(const char *text, int length); ///< null when it begins with none

/// `value` in the type's own C++ type, cut to `size` characters; an empty text and a null date are null. Throws with
/// the field's name when it doesn't fit.
QVariant convertedValue(const QVariant &value, FieldType type, int size, const QString &fieldName);

/// Plain text in the session's formats: "1234,5", "04-03-2012", "True".
QString plainText(const QVariant &value);

bool isIntegral(FieldType type);
bool isTextual(FieldType type);
