#pragma once

#include "engine/table.h"
#include <QStringList>

// Conditions on the fields of a table, as users state them, and the query that finds their rows.

struct FieldCondition {
    QString field; ///< name in the table
    QString comparison; ///< "=", "zaczyna się od" …; "" is no condition
    QString value; ///< as typed

    bool operator==(const FieldCondition &) const = default;
};

/// The comparisons that a field can take, the empty one first.
QStringList comparisonsFor(const Field &field);
/// What a new condition on the field starts with: "0" for numbers.
QString startValue(const Field &field);
/// The fields that conditions can be set on.
QList<const Field *> conditionFields(const Table &table, bool systemFields);

/// Throws, with a text for the user, for a comparison or a value that the field can't have. Answers the value as it is
/// kept: dates with points.
QString checkedValue(const Field &field, const FieldCondition &condition);
/// Whether it chooses rows at all: it has a comparison, and a value unless it asks for empty ones.
bool isEffective(const FieldCondition &condition);

/// The query for the "@I" of the rows that meet all conditions, in the users' SQL: shown to the user and run as he sees
/// it. Without an effective condition it has no WHERE. Typed values stay texts and numbers in it, whatever they hold.
QString conditionsSql(const Table &table, const QList<FieldCondition> &conditions);

/// Conditions as statements keep them: `"=","5","Kwota"` for each. Fields that are gone are for the caller to skip.
QList<FieldCondition> conditionsFromText(QString text);
