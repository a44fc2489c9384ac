#pragma once

#include "base/files.h"
#include <QHash>
#include <QStringList>

// Files of banks and of the invoicing program, with what must come of them: samples/.

inline QByteArray sampleFile(const QString &name)
{
    return readFile(SAMPLES + name);
}

/// The rows of a table there, by the names in its first line.
inline QList<QHash<QString, QString>> sampleRows(const QString &name)
{
    QStringList lines = QString::fromUtf8(sampleFile(name)).split('\n', Qt::SkipEmptyParts);
    const QStringList names = lines.takeFirst().split('\t');
    QList<QHash<QString, QString>> rows;
    for (const QString &line : lines) {
        QHash<QString, QString> row;
        const QStringList values = line.split('\t');
        for (qsizetype i = 0; i < names.size(); ++i)
            row.insert(names[i], values.value(i));
        rows << row;
    }
    return rows;
}
