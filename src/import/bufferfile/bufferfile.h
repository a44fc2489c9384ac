#pragma once

#include "base/codepages.h"
#include <QStringList>

/// A line of a buffer file, as its fields.
struct BufferRecord {
    int line = 0; ///< in the file, from 1
    QStringList fields;

    QString field(int number) const { return fields.value(number - 1); } ///< from 1; "" behind the last one
};

/// A buffer file: the text by which databases are exchanged with the older DOS programs. Lines "*W", "*F", "*K" and
/// "*U" begin its sections; a record is a line of fields that each end with ";".
struct BufferFile {
    struct Firm {
        BufferRecord firm;
        QList<BufferRecord> accounts; ///< at banks
        QList<BufferRecord> contractors;
    };
    struct Holder {
        BufferRecord owner;
        QList<BufferRecord> shares; ///< without the "P" in front
    };

    /// Reads the whole file, in either code page of these files: `Win1250` or `Cp852`. Throws what is wrong with it.
    static BufferFile parse(const QByteArray &contents, CodePage page);

    BufferRecord first; ///< the first line that begins no section
    QList<BufferRecord> owners;
    QList<Firm> firms;
    QList<BufferRecord> contractors; ///< of a file without firms
    QList<Holder> holders;
    int lines = 0;
};

/// The fields of a line. Text behind the last ";" counts only when it is quoted. Throws when a quote ends inside a
/// field.
QStringList splitBufferLine(const QString &line);
/// A text as a field, with its ";": quoted where it needs that, and on one line.
QString bufferField(const QString &text);
