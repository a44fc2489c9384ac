/*
 * Writes what the pages of printed books have in common: styles, the header table, thin rows,
 * column widths, and cells for headings, texts and amounts. openBookPage creates a page and hands
 * it to beginBookPage for its head, styles and body. openBookTable writes an opening tag alone, so
 * whoever calls it adds the rows and closes the table. Heading and value cells wrap their text in
 * headingText and valueText, whose class and id names have to match those in bookStyles.
 */
#include "print/books/frame.h"
#include "base/dates.h"

namespace {

constexpr StyleRule bookStyles[] = {
    {".Naglowek", "margin-left 2px; margin-right 2px"},
    {"#IdNaglowek", "font-size xx-small"},
    {"#IdWartosc", "font-size xx-small"},
    {".Wartosc", "margins 2px 2px 1px 1px"},
    {".Tytul", "margin-left 2px; margin-right 7px; font-size x-small"},
};

const char *const tableTag = "<TABLE width=\"100%\" frame=\"void\" cellspacing=0 cellpadding=0>";

} // namespace

Page openBookPage(Printout &printout, const char *prefix, int number, const Html &title)
{
    Page page(printout, prefix, number);
    beginBookPage(page, title);
    return page;
}

void beginBookPage(PageText &page, const Html &title)
{
    // Styles belong to the head of an HTML document, so they are written before the body opens.
    page.head(title);
    writeStyles(page, bookStyles, borderRules, page.colours().colour(FixedBgDark), false);
    page.body();
}

void WritePageHeader(PageText &page, const QString &firm, const Html &title, int number)
{
    openBookTable(page);
    page.line("<TR>");
    page.cell({.css = "stylLT", .align = "left", .width = "30%", .bg = FixedBgWhite}, div("Tytul", firm));
    page.cell({.css = "stylLT", .align = "center", .width = "55%", .bg = FixedBgWhite}, div("Tytul", title));
    page.cell({.css = "stylLTR", .align = "right", .bg = FixedBgWhite},
              div("Tytul", Html("Strona <B>") + number + "</B>"));
    page.line("</TR>");
    // Spans the three cells above; another cell in the header needs another column here.
    addThinRow(page, {{"stylT", 3}});
    page.line("</TABLE>");
}

void openBookTable(PageText &page)
{
    page.line(Html::markup(tableTag));
}

void addThinRow(PageText &page, std::initializer_list<std::pair<const char *, int>> cells)
{
    page.line("<TR height=\"5\">");
    for (const auto &[css, columns] : cells)
        page.cell({.css = css, .colspan = columns, .height = "5"}, {});
    page.line("</TR>");
}

void addWidths(PageText &page, const QList<double> &widths)
{
    page.line("<TR>");
    // A width of 0 passes an empty string instead of "0%", so that column is left to take the
    // remaining space.
    for (const double width : widths)
        page.cell({.css = "stylP", .width = width > 0 ? QString::number(width) + u'%' : QString()}, {});
    page.line("</TR>");
}

void headingCell(PageText &page, const char *css, const Html &text, int colspan, int rowspan)
{
    // Two columns over one row get CellBgNormal; a heading that also reaches down, or covers a
    // single column, gets CellBgLight.
    page.cell({.css = css,
               .colspan = colspan,
               .rowspan = rowspan,
               .align = "center",
               .bg = colspan > 1 && rowspan == 1 ? CellBgNormal : CellBgLight},
              headingText(text));
}

Html headingText(const Html &text)
{
    return Html("<DIV class=\"Naglowek\" id=\"IdNaglowek\">") + text + "</DIV>";
}

Html valueText(const Html &text, const char *align)
{
    // `*align` looks at the first character: an empty string adds no attribute, but the pointer
    // itself must not be null.
    return Html("<DIV class=\"Wartosc\" id=\"IdWartosc\"")
        + Html::markup(*align ? QString(" align=") + align : QString()) + ">" + NbspIfEmpty(text) + "</DIV>";
}

void valueCell(PageText &page, const char *css, const char *align, const Html &text, int colspan)
{
    page.cell({.css = css, .colspan = colspan, .align = align, .valign = "top", .bg = FixedBgWhite}, valueText(text));
}

void amountCell(PageText &page, const char *css, Currency amount, bool forced, CellBg bg)
{
    // The alignment is given both to the cell and to the DIV inside it.
    page.cell({.css = css, .align = "right", .valign = "top", .bg = bg},
              valueText(CurrencyOrText("&nbsp;", forced, amount), "right"));
}

QString monthText(TRokMiesiac month)
{
    return MonthName(month.miesiac) + u' ' + QString::number(month.rok);
}
