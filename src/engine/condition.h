#pragma once

#include "engine/catalogue.h"
#include <functional>

/// A condition over the columns of a row: SQL with "?" for its values, in order. Empty: every row.
struct Condition {
    QString sql;
    QVariantList values;

    bool isEmpty() const { return sql.isEmpty(); }
    Condition &operator+=(const Condition &other); ///< both must hold
};

/// The conditions that must all hold for this one to hold, as far as its text shows them.
std::vector<Condition> partsOf(const Condition &condition);

/// `column` (quoted) has one of these keys.
Condition keyCondition(const QString &column, const QList<int> &keys);

/// Finds a column by the name that was typed; null when there is none.
using ColumnFinder = std::function<const ColumnDef *(const QString &name)>;

/// Reads a filter text: `([Nazwa]='A*')AND([Data]>=01-02-2024)AND([@I]<>NULL)`. Texts are compared with their case; a
/// "*" at their end means "begins with". A field without a value is not equal to any, is false where it is a boolean,
/// and is neither less nor greater than anything. "", "*" and "(*)" are no condition. Throws InvalidFilter.
Condition conditionFromFilter(const QString &text, const ColumnFinder &find);

/// `column` (quoted) holds a text that is or begins with `text`. An index on the column serves in all four cases.
Condition textCondition(const QString &column, const QString &text, bool beginsWith, bool anyCase);
