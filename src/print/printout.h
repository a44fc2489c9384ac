#pragma once

#include "print/colours.h"
#include <QStringList>
#include <QTemporaryDir>
#include <vector>

/// How the pages of a printout are set: what its caller proposes and the user may change for each kind.
struct PageSettings {
    // Millimetres.
    int leftMargin = 10;
    int rightMargin = 10;
    int topMargin = 10;
    int bottomMargin = 10;
    bool landscape = false;
    QString fontName = "Arial";
    int fontSize = 10; ///< points
    PageColours colours;
};

/// One document of a printout: an entry of the preview's page list, with the files of its pages.
struct PrintoutDocument {
    int number = 1; ///< counted from 1
    QString title;
    bool listed = false; ///< has an entry in the page list
    QString contractorCode; ///< whom a series sends it to
    QString mailAddress;
    QStringList pageFiles;

    QString entry() const; ///< "[0001] title"
};

/// A printout while it is made: its kind, how its pages look, its documents. Every page is an HTML file in a folder of
/// its own, which goes with the printout.
///
///     Printout printout(219);
///     WriteVAT7_14Page1(printout, 1, data);     // makes a Page, fills and saves it
///     showPrintout(std::move(printout));
class Printout {
public:
    explicit Printout(int kind, PageSettings defaults = {});

    int kind; ///< printout code; 1000 more is the same kind
    PageSettings defaults; ///< what the caller proposed
    PageSettings settings;
    bool noPictures = false; ///< check marks are written as text

    /// Adds an entry to the page list and answers the document's number.
    int addDocument(const QString &title = {});
    PrintoutDocument &document(int number); ///< made when it is not there yet
    const std::vector<PrintoutDocument> &documents() const { return m_documents; }
    bool hasPageList() const;

    QString workFolder() const { return m_folder->path(); }
    /// Where a page is written: `prefix` ("_v7") + the document as four digits + the page + ".htm".
    QString pageFile(const QString &prefix, int document, int page) const;
    QString firstFile() const; ///< empty when nothing was written

private:
    std::unique_ptr<QTemporaryDir> m_folder;
    std::vector<PrintoutDocument> m_documents;
};

/// "VAT-7 deklaracja dla podatku od towarów i usług", or "Nieznany typ dokumentu (0266)".
QString PrintoutKindName(int kind);
