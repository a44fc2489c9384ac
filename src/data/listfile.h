#pragma once

#include "engine/catalogue.h"

/// The rows of a text file for one table. The first line names columns of the table, each further one is a row; ";"
/// stands between the values, and dates are 2024-12-31. UTF-8 or Windows-1250.
struct ListFile {
    QList<const ColumnDef *> columns;
    QList<QVariantList> rows;

    int place(const QString &column) const; ///< -1 when the file doesn't tell it
};

/// Throws with the line when something is wrong, also when there are no rows.
ListFile readListFile(const QString &file, const TableDef &table);
