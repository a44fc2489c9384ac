#pragma once

#include "base/codepages.h"
#include "base/currency.h"
#include <QDateTime>
#include <QStringList>
#include <vector>

// What readers of statements share: lines, fields and values of text files. Whatever is wrong with them is thrown with
// the number of the line.

struct FileLine {
    int number = 0; ///< from 1
    QString text;
};

/// The lines of a file, in UTF-8 when it is valid, else in `page`. ISO-8859-2 reads Windows-1250 as well: their Polish
/// letters don't collide.
std::vector<FileLine> linesOf(const QByteArray &bytes, CodePage page = CodePage::Latin2);

/// Throws: the text, and under it the number of the line.
[[noreturn]] void refuseLine(int line, const QString &text);
/// The rest of this line, or what must stand around it, is missing.
[[noreturn]] void refuseCutFile(int line);
QString cutFile(int line); ///< what is told then

/// The fields of a line between commas. Quotes at their ends go, also where banks forgot to double those of the text
/// itself; a line that is quoted as a whole is taken apart again. Refuses a line with fewer than `least`, or one that
/// ends inside quotes: it was cut.
QStringList quotedFields(const FileLine &line, int least);
/// Fields that each end with `separator`. What stands behind the last one was cut off, or is nothing.
QStringList closedFields(const FileLine &line, QChar separator, int least);

Currency amountIn(const FileLine &line, const QString &text); ///< 0 for ""
/// By a format of QDateTime, "dd/MM/yyyy"; a time behind it, "HH:mm", is taken along. `message` stands before the text
/// that is no date, or one before `firstYear`.
QDateTime dateIn(const FileLine &line, const QString &text, const QString &format, int firstYear = 1990,
                 const QString &message = "Niepoprawna data ");

// Account numbers are kept without blanks and without "PL". What has fewer than 12 digits is none: "".
QString accountOf(const QString &field); ///< a field that holds nothing else
QString accountIn(const QString &text); ///< the one with which the text begins
