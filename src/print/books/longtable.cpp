/*
 * Gathers the rows of a summary as parts and hands the printout one page file after another, with
 * the same styles and headings in each. Parts pile up until the next ones would overfill the file;
 * then a function takes them over and writes them when the file is wanted. The caller has to
 * finish with end(), since rows after the last full file are handed over nowhere else.
 */
#include "print/books/longtable.h"
#include "base/dates.h"
#include "base/formats.h"
#include "core/session.h"

namespace {

constexpr StyleRule summaryStyles[] = {
    {".Naglowek", "margin-left 2px; margin-right 2px"},
    {".NaglowekG", "margin-bottom 7px"},
    {"#IdNaglowek", "font-size xx-small"},
    {"#IdWartosc", "font-size xx-small"},
    {".Wartosc", "margin-left 2px; margin-right 2px"},
};

} // namespace

LongTable::LongTable(Printout &printout, const char *prefix, Html title,
                     const std::function<void(PageText &)> &headings, int rowsInFile)
    : m_printout(printout), m_prefix(prefix), m_title(std::move(title)), m_headings(printout.settings.colours),
      m_rowsInFile(rowsInFile)
{
    headings(m_headings);
}

PageText &LongTable::next(int rows)
{
    // The caller fills this part after it has been added, so list and caller have to share one
    // object.
    const auto part = std::make_shared<PageText>(m_printout.settings.colours);
    add(rows, [part](PageText &page) { page.add(*part); });
    return *part;
}

void LongTable::add(int rows, std::function<void(PageText &)> write)
{
    // With 600 rows to a file, 590 and then 20 close it at 590. Rows too many for a file still go
    // into an empty one, and no empty file is closed here.
    if (m_rows > 0 && m_rows + rows > m_rowsInFile)
        end();
    m_rows += rows;
    m_parts.push_back(std::move(write));
}

void LongTable::end()
{
    // Holds its own title, headings and parts, as it may run when the table is gone. The exchange
    // leaves an empty list for the next file.
    const auto text = [title = m_title, headings = m_headings,
                       parts = std::make_shared<const std::vector<Part>>(std::exchange(m_parts, {}))] {
        PageText page(headings.colours());
        page.head(title);
        writeStyles(page, summaryStyles, borderRules, page.colours().colour(FixedBgDark), false);
        page.body();
        openBookTable(page);
        page.line("<THEAD>");
        page.add(headings);
        page.line("</THEAD>");
        for (const Part &write : *parts)
            write(page);
        page.line("</TABLE>");
        return page.end();
    };
    m_printout.addLater(m_prefix, 1, ++m_files, plainText(m_title.text()), text);
    m_rows = 0;
}

int linesOnSheet(const PageSettings &settings)
{
    // Portrait at size 10 gives 86 lines, at size 8 it gives 107.
    return int((settings.landscape ? 54 : 86) * 10. / settings.fontSize);
}

Html periodPhrase()
{
    const WorkDates &dates = session().dates();
    // Kinds 1 to 12 are the month itself; its year comes from the first day.
    if (dates.periodKind >= 1 && dates.periodKind <= 12)
        return Html("miesiąc <B>") + monthText({dates.periodBegin.year(), dates.periodKind}) + "</B>";
    if (dates.periodKind == WholeYear)
        return Html("rok <B>") + dates.periodBegin.year() + "</B>";
    return periodPhrase(dates.periodBegin, dates.periodEnd);
}

Html periodPhrase(QDate from, QDate to)
{
    return Html("okres <B>") + formatDate(from) + "</B> do <B>" + formatDate(to) + "</B>";
}
