#pragma once

#include "core/qztable.h"
#include <QDate>

// Sets of calculation parameters as text files, one parameter a line: its name in 20 characters, "=" and its value
// in 20. They are exchanged between offices and come from the online service.

QByteArray parameterFileOf(const Dataset &set); ///< the current row
QString parameterFileName(QDate from, QDate to); ///< "01-01-2021-31-12-2021.TXT"

/// Writes the file's values into the row being typed; others stay. Answers how many these are. Throws when it is no
/// such file.
int readParameterFile(const QByteArray &file, Dataset &set);

/// The period of a set, by the name of its file or in the table.
struct ParameterPeriod {
    QDate from;
    QDate to; ///< null: open
    QString file{};

    bool operator==(const ParameterPeriod &) const = default;
};
/// The files that a page of the service links to, in the order of their periods.
QList<ParameterPeriod> listedParameterFiles(const QByteArray &page);
/// Those that bring something: they begin before the first set, or after the last one does, fill a gap, or are the last
/// set, which holds longer now.
QList<ParameterPeriod> newParameterFiles(const QList<ParameterPeriod> &files, const QList<ParameterPeriod> &sets);
