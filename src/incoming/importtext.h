#pragma once

#include "incoming/importdocument.h"
#include <QByteArray>
#include <map>

// The import text: how documents of other programs reach the books. Lines in code page 852, each a tag, a tab and a
// value; those of a document stand in a fixed order from "A" to "Y".

/// Why a document can't be taken, and the line where that showed, from 1.
struct ImportFault {
    int line = 0;
    QString text;
};

/// The lines of a file from one "A" to the next, read as far as they are right.
struct TextDocument {
    int firstLine = 0, lastLine = 0; ///< from 1
    ImportDocument document;
    std::map<QString, int> lines; ///< where each tag stands first
    std::optional<ImportFault> fault;

    int lineOf(const QString &tag) const; ///< the last line when it isn't there
};

/// Every document of the file, the damaged ones with their fault. Lines that belong to none are one, too: only a single
/// one at the end, or empty ones, don't matter. Years of two digits lie in the hundred years that began fifty years
/// ago.
std::vector<TextDocument> readImportText(const QByteArray &file);

/// In which the texts of the converters differ.
struct ImportTextStyle {
    const char *sale = "S - Sprzedaż krajowa"; ///< how a sale is called
    bool emptyAccountLine = true; ///< "B" without an account follows the one that has it
};
QByteArray writeImportText(const std::vector<ImportDocument> &documents, const ImportTextStyle &style = {});

/// The file without these lines, each a first and a last one from 1; byte for byte.
QByteArray withoutLines(const QByteArray &file, const std::vector<std::pair<int, int>> &taken);
