#pragma once

#include <QStringList>
#include <optional>
#include <vector>

class Dataset;
class Field;
class Table;

/// SQL over columns of the row that differs wherever the field shows something else. Nothing where that can't be said.
/// A field with a text of its own has to name the fields behind it, as a calculated one does.
std::optional<QStringList> columnsBehind(const Table &table, const Field &field);

/// The stored value that the field shows, as SQL over columns of the row; "" when there is none.
QString storedValueSql(const Table &table, const Field &field);

/// How much of what a field shows a text is.
enum class TextPart { Whole, Beginning, Fragment };

/// The places, from 0 and in order, of the rows shown whose field may show `text`, in any case: one question sorts out
/// nearly all others. Nothing where the engine can't tell.
///
/// Of a calculated field it knows what the `result` of its `lookup` says. With the table and its key before it, that
/// names fields of the same row in whose texts its own ones stand, with "; " between them. Alone, it is SQL over
/// columns of the row that says the same; where that is NULL, the row has to be reckoned. With a date column as `key`
/// and a day as `fromKey` ("2014-03-12"), there the field shows how many days lie between them.
///
/// A stored field with a text of its own names the fields behind it in the same way. Where others follow the field
/// itself, they decide whether its coded text is shown at all.
std::optional<std::vector<int>> rowsThatMayContain(const Dataset &rows, const Field &field, const QString &text,
                                                   TextPart part);
