#pragma once

#include <QList>
#include <QStringList>

// The lists of banks and of tax offices that the online service publishes: Windows-1250, one a line, fields divided by
// ";". A file with one line that is no such entry is refused whole, by an `Error` that names the line.

struct LibraryBank {
    QString number;
    QString name;

    bool operator==(const LibraryBank &) const = default;
};
/// Of a number that stands twice the first one counts. A file without any bank is refused.
QList<LibraryBank> readBankLibrary(const QByteArray &file);

struct LibraryOffice {
    QString name;
    QString code; ///< "" where it has none
    QList<std::pair<const char *, QString>> others; ///< by their columns in URZSKARB
};
QList<LibraryOffice> readTaxOfficeLibrary(const QByteArray &file); ///< its first line names the fields

QStringList SplitCommaList(const QString &text); ///< each item trimmed, and with its comma
