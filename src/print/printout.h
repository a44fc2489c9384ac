#pragma once

#include "print/settings.h"
#include <QMarginsF>
#include <QSizeF>
#include <QTemporaryDir>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

/// A page file. It comes out on one sheet of paper, or on several when it is long.
struct PrintoutPage {
    QString file; ///< its name; who reads what is in it asks for `written`
    QString title; ///< the page's own, as browsers show it
    std::optional<bool> landscape; ///< where it differs from the printout's
    std::function<QString()> text = {}; ///< of a page that is written when it is first needed

    const QString &written() const; ///< the file, with the page in it
};

/// One document of a printout: an entry of the preview's page list, with its pages.
struct PrintoutDocument {
    int number = 1; ///< counted from 1
    QString title;
    bool listed = false; ///< has an entry in the page list
    QString name; ///< outside the program, as a file or a mail: whose it is, and of which month
    QString contractorCode; ///< whom a series sends it to
    QString mailAddress;
    std::vector<PrintoutPage> pages;

    QString entry() const; ///< "[0001] title"
};

/// What stands above and below the pages on paper.
struct SheetFrame {
    bool header = true;
    bool footer = true;
    QString headerText; ///< empty: the firm's name
    QString pageLabel; ///< before the number; empty: "Strona "
    bool numberDocuments = false; ///< numbers count within each document, after its title

    // It stands in the margins, this close to the text. All in pixels of 1/96 inch.
    static constexpr double gap = 3, headerHeight = 18, footerHeight = 11;
    QMarginsF margins(const PageSettings &settings) const; ///< with room for it
};

/// A printout while it is made and shown: its kind, how its pages look, its documents. Every page is an HTML file in a
/// folder of its own, which goes with the printout.
///
///     Printout printout(219);
///     WriteVAT7_14Page1(printout, 1, data);     // makes a Page, fills and saves it
///     ShowPrintout(std::move(printout));
///
/// Making one reads how the user wants this kind set, and warns of settings that it can't be read in.
class Printout {
public:
    explicit Printout(int kind, PageSettings defaults = {});

    int kind; ///< printout code; 1000 more is the same kind
    PageSettings defaults; ///< what the caller proposed
    PageSettings settings; ///< with what the user chose for this kind
    SheetFrame frame;
    std::optional<QSizeF> paper; ///< millimetres, upright: envelopes; otherwise the printer's paper
    bool noPictures = false; ///< check marks are written as text
    QString recipients; ///< whom a series is written for, each a document: "firm", "kontrahentów"
    QString fileName; ///< proposed for all of it: tells firm and month where it is made for many
    QString ownName; ///< where the kind has none, as for users' documents

    QString name() const { return ownName.isEmpty() ? PrintoutKindName(kind) : ownName; }

    /// Adds an entry to the page list and answers the document's number.
    int addDocument(const QString &title = {});
    PrintoutDocument &document(int number); ///< made when it is not there yet
    const std::vector<PrintoutDocument> &documents() const { return m_documents; }
    bool hasPageList() const;
    /// Whether the documents stand for themselves, as letters and declarations do; the pages of a ledger don't.
    bool isSeries() const;
    /// Outside the program. Of the document at a place, from 0: its own name, else what its first page is called; of
    /// the whole printout for -1.
    QString documentName(int place) const;

    QString workFolder() const { return m_folder->path(); }
    /// Where a page is written: `prefix` ("_v7") + the document as four digits + the page + ".htm".
    QString pageFile(const QString &prefix, int document, int page) const;
    QString firstFile() const; ///< empty when nothing was written
    /// Lists a page that is written when somebody looks at it or prints it. What `text` needs it keeps by itself: by
    /// then firm and settings may be others.
    void addLater(const QString &prefix, int document, int page, const QString &title, std::function<QString()> text);

private:
    std::unique_ptr<QTemporaryDir> m_folder;
    std::vector<PrintoutDocument> m_documents;
};

/// Shows printouts to the user: the preview window while the program runs, nobody without one.
class PrintoutViewer {
public:
    virtual ~PrintoutViewer() = default;
    virtual void show(Printout printout) = 0;
    virtual void print(Printout printout) = 0; ///< at once, without showing it
};
PrintoutViewer *setPrintoutViewer(PrintoutViewer *viewer); ///< returns the one before; the caller keeps the ownership

void ShowPrintout(Printout printout);
void PrintAtOnce(Printout printout);
