#pragma once

#include "incoming/entryofdocument.h"
#include "incoming/importresults.h"

class BookedDocuments;

/// Books the documents of an import text into the ledger, each with its contractor and payments, all or nothing. The
/// same document doesn't come in twice.
///
///     DocumentImport import;
///     import.choices = …;
///     import.run(file); // throws when the whole import fails; `results` tells what came in until then
///     import.keepRest(); // the file keeps the documents that didn't
class DocumentImport {
public:
    ImportChoices choices;
    std::function<bool(int documents)> agree; ///< before anything is written; without it nobody is asked
    /// Before each document: its place in the file, from 1, and what it is called. False breaks the import; what was
    /// begun is whole.
    std::function<bool(int place, const QString &name)> onDocument;
    ImportResults results;

    void run(const QString &file);
    /// The file as it was gets the ending ".old", and an older one of that name a number behind it. Nothing happens
    /// when no document came in.
    void keepRest() const;

private:
    void askAboutDeclarations(const std::vector<TextDocument> &documents, const ImportingFirm &firm,
                              const BookedDocuments &booked) const;

    QString m_file;
    QByteArray m_content;
};
