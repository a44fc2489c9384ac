#pragma once

#include "html/htmlpage.h"
#include "print/paper/run.h"
#include <QHash>

class QPagedPaintDevice;
class QPainter;

/// Sets the pages of one printout on paper of one size, the same way for the screen, the printer and PDF files.
/// Measures are pixels of 1/96 inch.
class Sheets {
public:
    /// `paper` in millimetres, upright; the printout's own paper goes first. The printout must outlive this.
    explicit Sheets(const Printout &printout, QSizeF paper = {210, 297});

    QSizeF paper(const PrintoutPage &page) const; ///< lying on its long side for landscape
    HtmlPage layOut(const PrintoutPage &page) const; ///< anew
    HtmlPage laidOut(const PrintoutPage &page); ///< remembered
    int count(const PrintoutPage &page) { return laidOut(page).sheetCount(); }
    /// The pages of a choice, laid out with all processors. The user sees how a long one goes on.
    PrintRun run(const PrintChoice &choice);

    /// What stands inside the margins, with the corner of the paper at the painter's origin.
    void paintContent(QPainter &painter, const HtmlPage &page, int sheet) const;
    void paintFrame(QPainter &painter, const Side &side, int total) const; ///< header and footer

    /// Prints a run: `device` is a printer or a PDF file. `onSide` hears of every page before it is printed and stops
    /// the run with false.
    void print(QPagedPaintDevice &device, const PrintRun &run, const std::function<bool(const Side &)> &onSide = {});

private:
    QMarginsF margins() const;
    void prepare(const std::vector<const PrintoutPage *> &pages);

    const Printout &m_printout;
    QSizeF m_paper;
    QHash<QString, QByteArray> m_pages; // laid out and packed, by file: some kilobytes each
};

/// "Druk: Lidvar 3.08", and the moment of printing.
QString footerText();
QString footerTime();
