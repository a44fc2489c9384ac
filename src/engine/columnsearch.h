#pragma once

#include <QSet>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <optional>
#include <vector>

class Dataset;
class Field;
class Table;

/// The keys of the rows whose value of a field `matches`, by one reading of its column: many times as fast as row by
/// row. Nothing where that can't be or doesn't pay: for a field that has a dataset of its own to look up, where the
/// rows shown lie far apart, and while a row is typed. A calculated field is searched when its `lookup` names the
/// fields of the same row that it joins, with "; " between them.
std::optional<QSet<int>> keysWhere(const Table &table, const Field &field,
                                   const std::function<bool(const QVariant &value)> &matches);

/// SQL over columns of the row that differs wherever the field shows something else. Nothing where that can't be said.
/// A field with a text of its own has to name the fields behind it, as a calculated one does.
std::optional<QStringList> columnsBehind(const Table &table, const Field &field);

/// The stored value that the field shows, as SQL over columns of the row; "" when there is none.
QString storedValueSql(const Table &table, const Field &field);

/// The places, from 0 and in order, of the rows shown whose text in a field may contain `text`, in any case: one
/// question sorts out nearly all others. `atStart`: which may begin with it. Nothing where the engine can't tell, as
/// for dates and amounts, and for blanks alone.
std::optional<std::vector<int>> rowsThatMayContain(const Dataset &rows, const Field &field, const QString &text,
                                                   bool atStart);
