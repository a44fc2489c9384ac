#pragma once

#include "base/files.h"
#include <QDir>
#include <QStringList>

// Files of other programs, with what must come of them: samples/, or the folder that LIDVAR_SAMPLES names. Beside
// `x.txt` or `x.dbf` stand x.lines.tsv, the import text, and x.expected.tsv, what the books say afterwards.

inline QString samplesFolder()
{
    return qEnvironmentVariable("LIDVAR_SAMPLES", SAMPLES) + '/';
}

/// "subiekt/es4-852": those that have a file with this ending.
inline QStringList samplesWith(const QString &folder, const QString &ending)
{
    QStringList names;
    for (const QString &file : QDir(samplesFolder() + folder).entryList({"*" + ending}, QDir::Files, QDir::Name))
        names << folder + '/' + file.chopped(ending.size());
    return names;
}

inline QByteArray sampleFile(const QString &name)
{
    return readFile(samplesFolder() + name);
}

/// The lines of a table there, without those that name columns.
inline QStringList sampleLines(const QString &name)
{
    QStringList lines;
    for (const QString &line : QString::fromUtf8(sampleFile(name)).split('\n'))
        if (!line.startsWith('#'))
            lines << line;
    if (!lines.isEmpty() && lines.last().isEmpty())
        lines.removeLast();
    return lines;
}
