#pragma once

#include "engine/condition.h"
#include "engine/table.h"
#include <QStringList>
#include <optional>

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
/// The fields that conditions can be set on; never those whose values are hidden from the user.
QList<const Field *> conditionFields(const Dataset &rows, bool systemFields);

/// Throws, with a text for the user, for a comparison or a value that the field can't have. Answers the value as it is
/// kept: dates with points.
QString checkedValue(const Field &field, const FieldCondition &condition);
/// Whether it chooses rows at all: it has a comparison, and a value unless it asks for empty ones.
bool isEffective(const FieldCondition &condition);

/// The query for the "@I" of the rows that meet all conditions, in the users' SQL: shown to the user and run as he sees
/// it. Without an effective condition it has no WHERE. Typed values stay texts and numbers in it, whatever they hold.
QString conditionsSql(const Table &table, const QList<FieldCondition> &conditions);

/// The same as SQL over columns of the table's row, for code. Nothing where a field looks into an open table. Throws
/// for a field that conditions can't be set on there.
std::optional<Condition> rowCondition(const Table &table, const QList<FieldCondition> &conditions);

/// The same without SQL, for the rows of any dataset: answers whether the row that its fields read meets all
/// conditions. An empty value meets only "jest puste". Throws for a field that conditions can't be set on there.
std::function<bool()> rowTest(const Dataset &rows, const QList<FieldCondition> &conditions);

QString conditionWords(const FieldCondition &condition); ///< "zawiera bank", "jest puste"

/// Conditions as statements keep them: `"=","5","Kwota"` for each effective one.
QString conditionsToText(const QList<FieldCondition> &conditions);
QList<FieldCondition> conditionsFromText(QString text);
