#pragma once

#include "base/currency.h"
#include <QString>
#include <vector>

/// An amount of a declaration and the name of its column. Tables are read and written with a list of them:
///
///     for (auto &[name, amount, keepsZero] : columnsOf(row))
///         *amount = record[name].asCurrency();
struct ColumnAmount {
    QString name;
    Currency *amount;
    bool keepsZero = false; ///< others are empty when they are 0
};

using ColumnAmounts = std::vector<ColumnAmount>;

/// The column that keeps the amount of the month where `name` keeps that of the year: "S0_straty" for "S_straty".
inline QString ownColumn(const QString &name)
{
    return name.left(1) + '0' + name.mid(1);
}
