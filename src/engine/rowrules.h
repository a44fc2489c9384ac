#pragma once

#include <QHash>
#include <QStringList>

/// What the catalogue tells of a table's rows as a whole, in lines of their own below the table:
///
///     own Lp; Nr dowodu        columns that are of one row alone: a copy begins without them
///     guarded KSIĘGA           groups of users may be kept from its rows: their rights are stored by this name, which
///                              stays as it is, whatever the table's title
///     detail @IKsiega          they belong to the row that this column names, and go with it: `QzTable::ownDetails`
///     closed Data wpisu        the date by which a closed period of the books guards a row. Of several the earliest
///                              does, and a row that has none of them is open
///
/// and in that of an index:
///
///     index @Debts | Data Vat | where "Debt"=1     it holds the few rows that a question is about. The question has to
///                                                  say so in the same words
struct RowRules {
    QString guarded{};
    QString detail{};
    QStringList own{};
    QStringList closed{};
    QHash<QString, QString> indexed{}; ///< conditions by the index's name
};

const RowRules &rowRulesOf(const QString &table); ///< empty ones for most tables
