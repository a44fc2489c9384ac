#pragma once

#include "core/detailrows.h"
#include "core/relations.h"

// Rows of the current firm that use rows of dictionaries, written by SQL: for many at once, where `QzTable` would take
// too long. These functions run inside a transaction, with which the use counters change.

int insertCountedRow(const QString &table, const ColumnValues &values); ///< answers its key
/// The condition still holds for the changed rows.
void updateCountedRows(const QString &table, const ColumnValues &changes, const QString &condition,
                       const QVariantList &values);
void deleteCountedRows(const QString &table, const QString &condition, const QVariantList &values);

/// For counters in another file than the rows in `rowsFolder`, which the open transaction writes: they change when it
/// has ended, those of all its rows at once.
void countAfterCommit(Database &database, const QString &rowsFolder, const UseCountChanges &changes);
