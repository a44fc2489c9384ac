#pragma once

#include "base/codepages.h"
#include "engine/catalogue.h"
#include <QVariant>

// The values of a dBase file as they stand in its records.

struct DbfColumn {
    QString name;
    /// C text, N and F number, L truth, D date, M memo; of FoxPro also V text, I integer, Y money, B number, T moment.
    char type = 'C';
    int length = 0; ///< bytes
    int decimals = 0;

    /// As a field of a dataset. What we can't read, pictures and the like, is a blob.
    ColumnDef definition() const;
};

/// A blank value is null. A number with at most four decimals is a `Currency`, so that no grosz is lost on the way.
/// Throws for bytes that are no value of this type. Not for memos: they stand in a file of their own.
QVariant dbfValue(const DbfColumn &column, QByteArrayView bytes, CodePage page);

/// The other way, for the types C, N, F, L and D. A text is cut to the column; a number that doesn't fit throws.
QByteArray dbfBytes(const DbfColumn &column, const QVariant &value, CodePage page);
bool isWritable(const DbfColumn &column);
