#pragma once

#include "base/codepages.h"
#include "engine/dataset.h"
#include "ui/files/textlines.h"

/// What becomes of the fields of a text file: which goes where, and how dates and amounts are written in it.
struct TextImport {
    struct Join {
        int source; ///< place in the line, from 1
        QString field;
    };
    QList<Join> joins;
    TextLayout layout;
    QString dateFormat = QStringLiteral("DD-MM-RRRR"); ///< R stands for a digit of the year
    QString dateSeparator = QStringLiteral("-");
    QString decimalPoint = QStringLiteral(".");
};

/// The lines of the file that hold anything.
QStringList textFileLines(const QString &file, CodePage page);

/// What a text of the file means for this field; null for an empty one. Throws for a date or an amount that is none.
QVariant valueOfText(const Field &field, const QString &text, const TextImport &how);
