#pragma once

#include <QStringList>

/// What the catalogue tells of a table's rows as a whole, in lines of their own below the table:
///
///     own Lp; Nr dowodu        columns that are of one row alone: a copy begins without them
///     closed Data wpisu        the date by which a closed period of the books guards a row. Of several the earliest
///                              does, and a row that has none of them is open
struct RowRules {
    QStringList own{};
    QStringList closed{};
};

const RowRules &rowRulesOf(const QString &table); ///< empty ones for most tables
