#pragma once

#include "core/detailrows.h"

class QDataStream;

/// Rows of a table that stood before a correction, as `stream << rows` keeps them beside their document. Throws unless
/// they could stand in the table: whoever writes in the firm may have written them. With keys, each begins with its own.
QList<ColumnValues> readKeptRows(QDataStream &stream, const QString &table, bool withKeys = true);
