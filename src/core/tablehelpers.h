#pragma once

#include "base/row.h"
#include <optional>

class QzTable;
class Table;

void DeleteAllRecordsSilently(QzTable &table); ///< no window sees it, no handler runs

enum class ClonePosition { Anywhere, SameRow, SameRowIfThere };
/// Opens `second` as `source` is: table, order, master. Throws when the row that `source` stands on can't be found, as
/// while it is still being typed.
void OpenTableClone(Table &source, Table &second, ClonePosition position = ClonePosition::Anywhere);

// What the user is asked about the row being typed: "Wprowadzić zmiany w oknie KASA?"
QString postQuestion(const QzTable &table);
QString cancelQuestion(const QzTable &table);

/// A row by its key, with its lookups; nothing when it is gone. What is being typed into it somewhere doesn't count.
std::optional<Row> storedRow(const QString &table, int key);
/// The largest value of the column + 1; 1 in an empty table.
int NextMaxPlusOne(const QString &folder, const QString &table, const QString &field);
bool GetFirmBoolean(const QString &field); ///< a column of the current firm's row in FIRM; false without one
