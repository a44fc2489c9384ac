#include "print/books/longtable.h"
#include "base/dates.h"
#include "base/formats.h"
#include "core/session.h"

namespace {

constexpr int rowsInFile = 600;

constexpr StyleRule summaryStyles[] = {
    {".Naglowek", "margin-left 2px; margin-right 2px"},
    {".NaglowekG", "margin-bottom 7px"},
    {"#IdNaglowek", "font-size xx-small"},
    {"#IdWartosc", "font-size xx-small"},
    {".Wartosc", "margin-left 2px; margin-right 2px"},
};

} // namespace

LongTable::LongTable(Printout &printout, const char *prefix, Html title, std::function<void(Page &)> headings)
    : m_printout(printout), m_prefix(prefix), m_title(std::move(title)), m_headings(std::move(headings))
{
    beginFile();
}

void LongTable::beginFile()
{
    Page &page = m_page.emplace(m_printout, m_prefix, 1, ++m_files);
    m_rows = 0;
    page.head(m_title);
    writeStyles(page, summaryStyles, borderRules, page.colours().colour(FixedBgDark), false);
    page.body();
    openBookTable(page);
    page.line("<THEAD>");
    m_headings(page);
    page.line("</THEAD>");
}

Page &LongTable::next(int rows)
{
    if (m_rows > 0 && m_rows + rows > rowsInFile) {
        end();
        beginFile();
    }
    m_rows += rows;
    return *m_page;
}

void LongTable::end()
{
    m_page->line("</TABLE>");
    m_page->save();
}

Html periodPhrase()
{
    const WorkDates &dates = session().dates();
    if (dates.periodKind >= 1 && dates.periodKind <= 12)
        return Html("miesiąc <B>") + monthText({dates.periodBegin.year(), dates.periodKind}) + "</B>";
    if (dates.periodKind == WholeYear)
        return Html("rok <B>") + dates.periodBegin.year() + "</B>";
    return Html("okres <B>") + formatDate(dates.periodBegin) + "</B> do <B>" + formatDate(dates.periodEnd) + "</B>";
}
