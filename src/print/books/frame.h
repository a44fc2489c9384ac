#pragma once

#include "base/yearmonth.h"
#include "print/books/entries.h"
#include "print/page.h"

// What all pages of the printed books share.

/// Opens page `number` of a book, with its styles. Call `save` when the tables are written.
Page openBookPage(Printout &printout, const char *prefix, int number, const Html &title);
void beginBookPage(PageText &page, const Html &title); ///< the same for a page that is there already

/// The firm's name, what the book is, and which page this is, over the width of the sheet; 0 isn't known yet.
void WritePageHeader(PageText &page, const QString &firm, const Html &title, int number);
void openBookTable(PageText &page);
/// A thin row that ends the lines of the table: empty cells of so many columns, each with its class.
void addThinRow(PageText &page, std::initializer_list<std::pair<const char *, int>> cells);
/// An empty row that gives the columns their widths, in percent; 0 is what is left.
void addWidths(PageText &page, const QList<double> &widths);

/// A heading over so many columns and rows; one over several columns is darker.
void headingCell(PageText &page, const char *css, const Html &text, int colspan = 1, int rowspan = 1);
/// Two rows of headings over amounts: the upper one has groups of columns, and those without one reach down.
template <typename Column> void writeUpperHeadings(PageText &page, const QList<Column> &columns)
{
    for (int first = 0, next; first < columns.size(); first = next) {
        const Html &group = columns[first].group;
        for (next = first + 1; !group.isEmpty() && next < columns.size() && columns[next].group == group;)
            ++next;
        if (group.isEmpty())
            headingCell(page, columns[first].css, columns[first].heading, 1, 2);
        else
            headingCell(page, "stylLTR", group, next - first);
    }
}
template <typename Column> void writeLowerHeadings(PageText &page, const QList<Column> &columns)
{
    for (const Column &column : columns)
        if (!column.group.isEmpty())
            headingCell(page, column.css, column.heading);
}

Html headingText(const Html &text);
Html valueText(const Html &text, const char *align = "");
void valueCell(PageText &page, const char *css, const char *align, const Html &text, int colspan = 1);
/// An amount; one that is 0 is only printed when it is `forced`.
void amountCell(PageText &page, const char *css, Currency amount, bool forced = false, CellBg bg = NoBg);

QString monthText(TRokMiesiac month); ///< "Styczeń 2024"
