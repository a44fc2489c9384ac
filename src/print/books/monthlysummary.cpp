/*
 * Writes a page with the months of a year in rows and the columns of the ledger or the revenue
 * register across. Both public functions turn the book's own columns into summary columns, which
 * carry a function that picks an amount out of the sums, and leave the rest to writeSummary. There
 * a Summary writes the headings and then goes through the entries once, adding them up by month
 * and over the year. The entries have to stand in the order of their months.
 */
#include "base/dates.h"
#include "core/session.h"
#include "print/books/frame.h"
#include "print/books/incomecolumns.h"
#include "print/books/ledgerpages.h"
#include <string_view>

namespace {

/// A column of a summary: what it shows of a month.
struct SummaryColumn {
    std::function<Currency(const BookSums &)> amount;
    const char *css;
    Html heading;
    Html group;
    Html number;
};

/// A column of the pages under the heading that it has here.
SummaryColumn columnOf(const IncomeColumn &column, const Html &heading, const Html &number = {})
{
    // The function keeps a copy of the column, because the list it comes from may be gone when the
    // amounts are written.
    return {[column](const BookSums &sums) { return column.of(sums); }, column.css, heading, column.group, number};
}

/// The same cell without the line above it: a running total belongs to its month.
const char *belowMonth(const char *css)
{
    const std::string_view own = css;
    // Takes the T out of the style name: stylLT becomes stylL, stylTR becomes stylR. Whatever
    // isn't listed gets stylP, so a new style with a line above needs its own case.
    return own == "stylLT" ? "stylL" : own == "stylLTR" ? "stylLR" : own == "stylTR" ? "stylR" : "stylP";
}

/// `name` on a row of its own over the months, then the months and their running totals.
class Summary {
public:
    Summary(Page &page, QList<SummaryColumn> columns) : m_page(page), m_columns(std::move(columns)) { }

    void writeHeadings(bool numbered)
    {
        m_page.line("<TR>");
        // The cell of the months reaches down over the upper and lower headings, and over the row
        // of numbers where there is one.
        headingCell(m_page, "stylLT", "Miesiąc", 1, numbered ? 3 : 2);
        writeUpperHeadings(m_page, m_columns);
        m_page.line("</TR><TR>");
        writeLowerHeadings(m_page, m_columns);
        m_page.line("</TR>");
        if (!numbered)
            return;
        m_page.line("<TR>");
        for (const SummaryColumn &column : m_columns)
            headingCell(m_page, column.css, NbspIfEmpty(column.number));
        m_page.line("</TR>");
    }

    // Months without entries still get both of their rows, with zero sums. What is dated after the
    // last month is left out.
    void writeMonths(std::span<const BookEntry> entries, TRokMiesiac last)
    {
        BookSums all;
        size_t next = 0;
        for (TRokMiesiac month{last.rok, 1}; month <= last; month.NextMonth()) {
            BookSums sums;
            // The index runs on from month to month, so an entry is counted once. Out of order, a
            // March entry before a January one would hold the latter back until March.
            for (; next < entries.size() && TRokMiesiac::of(entries[next].date) <= month; ++next)
                sums += entries[next].sums;
            all += sums;
            writeRow(MonthName(month.miesiac), sums, MonthRow);
            writeRow("Narastająco", all, RunningTotal);
        }
        // The thin rows span the amount columns and the one with the names of the months.
        addThinRow(m_page, {{"stylT", int(m_columns.size()) + 1}});
        writeRow("Podsumowanie", all, YearTotal);
        addThinRow(m_page, {{"stylT", int(m_columns.size()) + 1}});
    }

private:
    enum RowKind { MonthRow, RunningTotal, YearTotal };

    void writeRow(const Html &label, const BookSums &sums, RowKind kind)
    {
        // The running total differs from its month by a light background and by having no line
        // above, so that the two rows read as one block.
        const CellBg bg = kind == RunningTotal ? CellBgLight : FixedBgWhite;
        const auto css = [kind](const char *usual) { return kind == RunningTotal ? belowMonth(usual) : usual; };
        m_page.line("<TR>");
        m_page.cell({.css = css("stylLT"), .bg = bg}, valueText(label));
        for (const SummaryColumn &column : m_columns)
            amountCell(m_page, css(column.css), column.amount(sums), kind == YearTotal, bg);
        m_page.line("</TR>");
    }

    Page &m_page;
    QList<SummaryColumn> m_columns;
};

Html summaryTitle(TRokMiesiac last)
{
    // December makes it a whole year, which is named alone; June gives "Styczeń - Czerwiec 2024".
    if (last.miesiac == 12)
        return Html("ZESTAWIENIE SUM MIESIĘCZNYCH za rok <B>") + last.rok + "</B>";
    return Html("ZESTAWIENIE SUM MIESIĘCZNYCH za okres <B>Styczeń - ") + monthText(last) + "</B>";
}

void writeSummary(Printout &printout, const Html &title, TRokMiesiac last, std::span<const BookEntry> entries,
                  const QList<SummaryColumn> &columns, double width, bool numbered)
{
    Page page = openBookPage(printout, "_kz", 1, title);
    WritePageHeader(page, session().firm().name, summaryTitle(last), 1);
    openBookTable(page);
    // One width more than there are columns, for the names of the months. These take 9, the last
    // column is set to 0, and those between keep the given width.
    QList<double> widths(columns.size() + 1, width);
    widths.first() = 9;
    widths.last() = 0;
    addWidths(page, widths);
    Summary summary(page, columns);
    summary.writeHeadings(numbered);
    summary.writeMonths(entries, last);
    page.line("</TABLE>");
    page.save();
}

} // namespace

void WriteLedgerSummary(Printout &printout, TRokMiesiac last, std::span<const BookEntry> entries)
{
    QList<IncomeColumn> ledger = ledgerColumns(last.rok);
    // Has to go before the headings are matched by index below, which have no text for it.
    ledger.removeLast(); // the free column
    const bool advertising = hasAdvertisingColumn(last.rok);
    // These run parallel to the ledger's columns: a column added there needs its heading at the
    // same place here, with or without advertising.
    QList<Html> headings = {"wartość sprzedaży towarów i usług", "pozostałe przychody", "razem przychód 7+8",
                            "Zakup towarów", "Koszty uboczne zakupu"};
    if (advertising)
        headings << "koszty reprezentacji i reklamy objęte limit.";
    // Without advertising the later columns move up by one number, so the sum of expenses is 12+13
    // instead of 12+13+14.
    headings << "wynagrodzenia w gotówce i naturze"
             << "pozostałe wydatki" << (advertising ? Html("razem wydatki 12+13+14") : Html("razem wydatki 12+13"));
    QList<SummaryColumn> columns;
    // Numbers start at 7: nine columns with advertising make 7 to 15, eight without it make 7 to
    // 14.
    for (int i = 0; i < ledger.size(); ++i)
        columns << columnOf(ledger[i], headings[i], i + 7);
    // Income follows the numbered columns and has no number. Its formula names them as they stand
    // without advertising, where 9 is all revenue and 14 the sum of expenses.
    if (!advertising)
        columns << SummaryColumn{ledgerIncome, "stylTR", "Dochód / Strata <br><nobr>9-10-11-14</nobr>", {}, {}};
    writeSummary(printout, "Księga rozchodów i przychodów (zestawienie miesięczne)", last, entries, columns, 10, true);
}

void WriteRevenueSummary(Printout &printout, TRokMiesiac last, std::span<const BookEntry> entries)
{
    QList<SummaryColumn> columns;
    for (const IncomeColumn &column : revenueRegisterColumns())
        columns << columnOf(column, column.heading);
    // Columns that the pages put under a group get the wording of the summary instead; those
    // without a group stay as they are.
    for (SummaryColumn &column : columns)
        if (!column.group.isEmpty())
            column.group = "Kwota przychodu opodatkowana wg stawki (%)";
    // Comes after the loop, which would overwrite this group with the common one.
    columns.last().group = "Przychód wg st.";
    columns.last().heading = "10,0%";
    writeSummary(printout, "Ewidencja przychodów (zestawienie miesięczne)", last, entries, columns, 13, false);
}
