#pragma once

#include "core/detailrows.h"

class QDataStream;

/// What is noted there, "firm.lidvar_paid WHERE item=?1". Throws when it is more than any document needs.
QByteArray readKeptBytes(const QString &place, int id);

/// Rows of a table that stood before a correction, as `stream << rows` keeps them beside their document, with some of
/// these columns: a later program may have others. Where they begin with the table's key, each row does. Throws unless
/// they could stand there: whoever writes in the firm may have written them.
QList<ColumnValues> readKeptRows(QDataStream &stream, const QString &table, const QStringList &columns);
