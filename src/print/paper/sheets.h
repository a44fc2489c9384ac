#pragma once

#include "html/htmlpage.h"
#include "print/paper/ahead.h"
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
    /// The pages of a choice, laid out with all processors. The user sees how a long one goes on, and can stop it: then
    /// it throws an `AbortError`.
    PrintRun run(const PrintChoice &choice);

    // For a preview, which shows its first page before the others are laid out.

    /// Lays out some more of a document's pages, on other threads: the caller never waits. False when all are known.
    bool countOn(int document);
    bool isLaidOut(const PrintoutPage &page) const { return m_pages.contains(page.file); }
    /// The first sheets of a long page that isn't laid out yet, and a piece of the next one; nothing of others.
    std::optional<HtmlPage> beginningOf(const PrintoutPage &page) const;
    /// A sheet as it is numbered when its document is printed alone: 0 for what isn't counted yet.
    Side side(int document, int page, int sheet) const;

    /// What stands inside the margins, with the corner of the paper at the painter's origin.
    void paintContent(QPainter &painter, const HtmlPage &page, int sheet) const;
    void paintFrame(QPainter &painter, const Side &side, int total) const; ///< header and footer

    /// Prints a run. `onSide` hears of every page before it is printed and stops the run with false.
    void print(QPagedPaintDevice &device, const PrintRun &run, const std::function<bool(const Side &)> &onSide = {});

private:
    struct Packed { // some kilobytes
        QByteArray bytes;
        int sheets = 0;
    };
    QMarginsF margins() const;
    HtmlStyle style() const;
    QSizeF room(const PrintoutPage &page) const; ///< inside the margins
    static Packed pack(const HtmlPage &laidOut);
    std::function<Packed()> taskOf(const PrintoutPage &page) const; ///< lays it out, for any thread
    std::vector<const PrintoutPage *> missing(const std::vector<const PrintoutPage *> &pages) const;
    void prepare(const std::vector<const PrintoutPage *> &pages);

    const Printout &m_printout;
    QSizeF m_paper;
    const QString m_pictures; ///< folder of those that layouts show
    QHash<QString, Packed> m_pages; ///< laid out, by file
    std::vector<const PrintoutPage *> m_counted; ///< what `countOn` works on
    size_t m_next = 0;
    std::unique_ptr<Ahead<Packed>> m_ahead;
};

/// "Druk: Lidvar 3.08", and the moment of printing.
QString footerText();
QString footerTime();
