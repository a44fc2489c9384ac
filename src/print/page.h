#pragma once

#include "print/printout.h"
#include "print/styles.h"

/// The tag of a table cell. Sizes are "30%" or pixels.
struct Cell {
    const char *css = ""; ///< class of the style sheet: "stylLT"
    int colspan = 1;
    int rowspan = 1;
    const char *align = "";
    const char *valign = "";
    QString width = {};
    QString height = {};
    CellBg bg = NoBg;
    const char *id = "";
    QString style = {};
};

/// The text of a page, put together line by line.
class PageText {
public:
    explicit PageText(const PageColours &colours) : m_colours(colours) { }

    /// The head up to the style sheet, which the caller writes next; then `body`.
    /// The second page of VAT-ZD and AKC-WW lies on its long side, told by the number that ends the title.
    void head(const Html &title);
    void body();
    void line(const Html &text);
    Html tag(const Cell &cell) const; ///< "<TD class="stylLT" colspan=2 bgcolor=#ffffff >"
    void cell(const Cell &cell, const Html &content); ///< a whole cell on one line
    void add(const PageText &part) { m_text += part.m_text; }

    const PageColours &colours() const { return m_colours; }
    const QString &text() const { return m_text; }
    const QString &title() const { return m_title; } ///< as plain text
    QString end(); ///< closes the page and answers all of it

private:
    PageColours m_colours;
    QString m_title;
    QString m_text;
};

/// One page of a document on its way into a file. Nothing is written before `save`, so a page that fails leaves no half
/// file behind.
class Page : public PageText {
public:
    Page(Printout &printout, const QString &prefix, int document = 1, int page = 1);

    const Printout &printout() const { return m_printout; }

    /// Closes the page, writes it as Windows-1250 and lists it in the printout. Answers the file's name.
    QString save();

private:
    Printout &m_printout;
    int m_document;
    QString m_file;
};

/// `text` in a DIV of a class: `div("Naglowek", "Kraj")`.
Html div(const char *css, const Html &text);

/// Windows-1250 bytes; what that page lacks becomes a character reference ("&#8594;"), which pages show all the same.
QByteArray pageBytes(const QString &html);
/// Writes a page into its printout's own folder, where nobody reads it before it is listed: no wait for the disk.
void writePageFile(const QString &path, const QString &html);
