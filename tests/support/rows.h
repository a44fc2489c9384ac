#pragma once

#include "engine/dataset.h"
#include <QStringList>

/// What the rows of a dataset hold in one field, as plain text; the dataset doesn't move.
inline QStringList column(const Dataset &rows, const QString &field)
{
    QStringList values;
    for (int row = 0; row < rows.recordCount(); ++row) {
        const RowPeek peek(rows, row);
        values.append(rows[field].asString());
    }
    return values;
}
