#pragma once

#include <QSet>
#include <QVariant>
#include <functional>
#include <optional>

class Field;
class Table;

/// The keys of the rows whose value of a field `matches`, by one reading of the whole column: many times as fast as row
/// by row. Nothing where that can't be or doesn't pay: for a field that is calculated or has a dataset of its own to
/// look up, where few of a table's rows are shown, and while a row is typed.
std::optional<QSet<int>> keysWhere(const Table &table, const Field &field,
                                   const std::function<bool(const QVariant &value)> &matches);
