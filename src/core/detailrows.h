#pragma once

#include "base/row.h"
#include <QList>
#include <QString>
#include <QVariant>

/// Values of a row by column.
using ColumnValues = QList<std::pair<QString, QVariant>>;

// Rows that a module reckons as values and writes itself, beside the `QzTable` that shows them: payments, VAT rows.
// These functions may run inside the transaction that writes their document. References that are counted can't be
// written so (engine/database.h, `UsesCountedByHand`).

/// All columns but documents and pictures, in the types of their fields: `"@IOwner"=?1 ORDER BY "Miesiac"`.
QList<Row> storedRows(const QString &table, const QString &condition, const QVariantList &values);
/// Values as they are stored, of the rows that `column` names by this key.
QList<ColumnValues> storedValues(const QString &table, const QStringList &columns, const QString &column, int key);
QStringList columnsOf(const QString &table);
/// Whether others have deleted what this value of a column names. Stamps still tell of a user who is gone.
bool namesDeletedRow(const QString &table, const QString &column, const QVariant &value);
int insertRow(const QString &table, const ColumnValues &values); ///< answers its key
/// The same for thousands of rows with values for these columns. They get their keys unless "@I" is among them.
void insertRows(const QString &table, const QStringList &columns, const QList<QVariantList> &rows);
void updateRow(const QString &table, int id, const ColumnValues &values);
/// Writes those values that differ from `stored`, which has its "@I".
void updateChanged(const QString &table, const Row &stored, const ColumnValues &values);

/// Makes `rows` those that name `owner` in `ownerColumn`, all or nothing, and writes only what differs: equal rows stay
/// as they are, the others take the places of stored ones that aren't wanted any more. All of them name the same
/// columns, and "" and null are one. Answers whether anything changed.
///
///     storeDetailRows("KSIEGVAT", "@IKsiega", entry, rows);
bool storeDetailRows(const QString &table, const QString &ownerColumn, int owner, const QList<ColumnValues> &rows);
