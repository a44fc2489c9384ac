#pragma once

#include "base/currency.h"
#include <QString>
#include <vector>

/// An amount of a row and the name of its column. Rules keep the amounts of large rows in structs; tables read and
/// write them with the list that `columnsOf` makes:
///
///     for (auto &[name, amount, keepsZero] : columnsOf(figures))
///         *amount = record[name].asCurrency();
struct ColumnAmount {
    QString name;
    Currency *amount;
    bool keepsZero = false; ///< other columns are empty when they are 0
};

using ColumnAmounts = std::vector<ColumnAmount>;

/// A column and the field of a struct that holds its amount: what such a list is made from.
template <typename Figures> struct MoneyColumn {
    const char *name;
    Currency Figures::*amount;
    bool keepsZero = false;
};
