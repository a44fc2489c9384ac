#pragma once

#include "incoming/sources/sources.h"
#include <QStringList>

/// A program from which a firm takes its documents: "@ImportDok". What its import window shows beside the rest.
struct ImportProgram {
    enum Number { Quendra, Dos, Subiekt, Pharmacy, ProfiPiek, Comarch };

    const char *window; ///< its object name
    const char *prefix; ///< of its settings
    QStringList files; ///< how its files are called; none: it writes the import text itself
    const char *work = "", *done = ""; ///< what is told while they are converted, and then
    bool hasPreview = false;
    bool kindsMayFollow = true; ///< the user may leave the kinds of documents to the file
    /// `settings`: of Subiekt. Throws `AbortError` when the user was told or gave up.
    std::function<Conversion(const QStringList &files, const SubiektChoices &settings)> convert{};
};

int importProgramOfFirm(); ///< -1 for an unknown one
const ImportProgram &importProgram(int number);
QString importCommandCaption(); ///< "Import dokumentów z programu …", of the current firm's
