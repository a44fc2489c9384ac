#pragma once

#include <QByteArray>
#include <QList>
#include <QtEndian>

// dBase files for tests, put together byte by byte.

struct DbfField {
    const char *name;
    char type;
    int length;
    int decimals = 0;
    int flags = 0;
};

/// A record is its values, which are filled up with blanks; a "*" behind them deletes it.
inline QByteArray dbfOf(const QList<DbfField> &fields, const QList<QByteArrayList> &records, char version = 3)
{
    QByteArray file(32, 0);
    int size = 1;
    for (const DbfField &field : fields) {
        file += QByteArray(field.name).leftJustified(11, 0) + field.type + QByteArray(4, 0) + char(field.length)
            + char(field.decimals + field.length / 256) + char(field.flags) + QByteArray(13, 0);
        size += field.length;
    }
    file += '\r';
    file[0] = version;
    qToLittleEndian(qint32(records.size()), file.data() + 4);
    qToLittleEndian(quint16(file.size()), file.data() + 8);
    qToLittleEndian(quint16(size), file.data() + 10);
    for (const QByteArrayList &values : records) {
        file += values.value(fields.size(), " ");
        for (int i = 0; i < fields.size(); ++i)
            file += values[i].leftJustified(fields[i].length);
    }
    return file + '\x1a';
}
