/*
 * Lays out the pages of the revenue and expense ledger and of the revenue register. First
 * measureLedger or measureRevenue sets how many lines each entry takes; the page writers then
 * print the range of entries that a BookPage names, followed by its sums. Measuring and writing
 * have to use the same TextColumns and the same texts, or the counted lines won't match the
 * printed ones. Both writers share the sum rows and take their amount columns from the lists in
 * incomecolumns.h.
 */
#include "print/books/ledgerpages.h"
#include "base/dates.h"
#include "base/errors.h"
#include "base/formats.h"
#include "core/messages.h"
#include "entries/columns.h"
#include "print/books/frame.h"
#include "print/books/incomecolumns.h"
#include <algorithm>

namespace {

// In percent of the page. The first three serve both for wrapping in ledgerTexts and as column
// widths in WriteLedgerPage, so change them here and not in one of those places.
constexpr double documentWidth = 5, contractorWidth = 19, eventWidth = 12, remarkWidth = 13;

Html pageTitle(const char *book, TRokMiesiac month)
{
    return Html::markup(QString::fromUtf8(book)) + " za miesiąc <B>" + monthText(month) + "</B>";
}

void writeAmounts(PageText &page, const QList<IncomeColumn> &columns, const BookSums &sums, bool forced)
{
    for (const IncomeColumn &column : columns)
        amountCell(page, column.css, column.of(sums), forced, FixedBgWhite);
}

/// The sums under a page: `before` empty columns, then the label over three.
void writeSumRow(PageText &page, const QList<IncomeColumn> &columns, int before, const Html &label,
                 const BookSums &sums)
{
    page.line("<TR>");
    if (before > 0)
        page.cell({.css = "stylP", .colspan = before}, {});
    // These three columns and the `before` ones together have to equal the text columns that stand
    // ahead of the amounts.
    page.cell({.css = "stylLT", .colspan = 3, .align = "right", .bg = before > 0 ? NoBg : CellBgWhite},
              headingText(label));
    // Forced, so that a sum of 0 is printed too, unlike most zero amounts in the entries.
    writeAmounts(page, columns, sums, true);
    page.cell({.css = "stylTR"}, valueText({}));
    page.line("</TR>");
}

void writeSums(PageText &page, const QList<IncomeColumn> &columns, int before, const BookPage &book)
{
    // Text columns, the label's three, the amounts and the remarks: for the ledger since 2007 that
    // is 3 + 3 + 9 + 1 = 16, for the revenue register 0 + 3 + 7 + 1 = 11.
    const int all = before + 3 + int(columns.size()) + 1;
    addThinRow(page, {{"stylT", all}});
    // The month's own sums appear just on the page where the month ends; the three rows below come
    // on every page.
    if (book.monthEnds) {
        writeSumRow(page, columns, before, "Podsumowanie miesiąca", book.monthSums);
        addThinRow(page, {{"stylT", all}});
    }
    writeSumRow(page, columns, before, "Suma strony", book.page);
    writeSumRow(page, columns, before, "Przeniesienie z poprzedniej strony", book.before);
    writeSumRow(page, columns, before, "Razem od początku roku", book.total());
    // The empty columns at the left get a class of their own here, as in writeSumRow; without such
    // columns one cell spans the whole row.
    if (before > 0)
        addThinRow(page, {{"stylP", before}, {"stylT", all - before}});
    else
        addThinRow(page, {{"stylT", all}});
}

[[noreturn]] void refuseText(const QString &field, const QString &text, const QString &where)
{
    throw Error("Pole \"" + field + "\" (" + text.left(200) + "...)" + where
                + " jest zbyt długie. Wydruk nie może zostać wykonany");
}

void warnOfAdvertising(const BookEntry &entry)
{
    // The column's name is asked for a day in 2006, the last year that has the column, since the
    // entry's own year has none.
    WarningMsg("We wpisie Lp.=" + QString::number(entry.lp) + " z dnia " + formatDate(entry.date)
               + " wykryto niedozwolony wpis do kolumny "
               + LedgerColumnName(advertisingColumn, QDate(2006, 1, 1)).toUpper() + " w kwocie "
               + formatAmount(entry.sums[4]) + " zł.");
}

} // namespace

TextColumns ledgerTexts(const PageSettings &settings)
{
    return {{settings, documentWidth}, {settings, contractorWidth}, {settings, eventWidth}, {settings, remarkWidth}};
}

void measureLedger(std::span<BookEntry> entries, TextColumns &texts, int pageLines)
{
    for (BookEntry &entry : entries) {
        const int contractor = texts.contractor.lineCount(entry.contractor);
        const int remarks = texts.remarks.lineCount(entry.remarks);
        // With 50 lines on a page, a text of 45 lines passes and one of 46 stops the printout with
        // an error. The exception leaves the entries after this one unmeasured.
        if (contractor > pageLines - 5)
            refuseText("Dane kontrahenta", entry.contractor, {});
        if (remarks > pageLines - 5)
            refuseText("Uwagi", entry.remarks, " w dokumencie nr " + entry.document);
        // The tallest of the four texts decides the height of the row.
        entry.lines =
            std::max({texts.document.lineCount(entry.document), contractor, texts.eventLines(entry), remarks});
    }
}

TextColumns revenueTexts(const PageSettings &settings)
{
    // The 10 is the width of the document column in WriteRevenuePage, and 15 is what its other
    // columns leave: 100 - (4 + 8 + 10 + 7 * 9). The register prints no contractor or event, so
    // the remarks column merely fills those two places.
    const ColumnText document(settings, 10), remarks(settings, 15);
    return {document, remarks, remarks, remarks};
}

static QString remarksWithAmount(const BookEntry &entry)
{
    // The amount at index 6 has no column in the register, so it is printed under the remarks, on
    // a line of its own unless they are empty. Both measureRevenue and WriteRevenuePage call this,
    // which keeps the counted height equal to the printed one.
    if (entry.sums[6].isZero())
        return entry.remarks;
    return entry.remarks + (entry.remarks.isEmpty() ? "" : "\n") + formatAmount(entry.sums[6]);
}

void measureRevenue(std::span<BookEntry> entries, TextColumns &texts)
{
    for (BookEntry &entry : entries)
        entry.lines =
            std::max(texts.document.lineCount(entry.document), texts.remarks.lineCount(remarksWithAmount(entry)));
}

void checkAdvertising(std::span<const BookEntry> entries)
{
    // Warns once for each such entry and goes on; the entries themselves stay as they are.
    for (const BookEntry &entry : entries)
        if (!entry.sums[4].isZero() && !hasAdvertisingColumn(entry.date.year()))
            warnOfAdvertising(entry);
}

void WriteLedgerPage(PageText &page, const QString &firm, const BookPage &book, std::span<const BookEntry> entries,
                     TextColumns &texts)
{
    // The year of the page's month decides whether there are nine or ten amount columns; widths,
    // numbers and sums below follow from the size of this list.
    const QList<IncomeColumn> columns = ledgerColumns(book.month.rok);
    WritePageHeader(page, firm, pageTitle("KSIĘGA PRZYCHODÓW I ROZCHODÓW", book.month), book.number);

    openBookTable(page);
    page.line("<THEAD>");
    QList<double> widths = {2, 2, documentWidth, contractorWidth / 2, contractorWidth / 2, eventWidth, 6, 5, 6, 6, 5};
    // The list holds six text columns and five amounts. Nine amounts make it 11 + 9 - 5 = 15 long,
    // the new ones 5 percent wide; the 0 added next is for the remarks.
    widths.resize(widths.size() + columns.size() - 5, 5);
    addWidths(page, widths << 0);
    page.line("<TR>");
    for (const char *title : {"Lp", "Dt", "Nr dowodu księgowego"})
        headingCell(page, "stylLT", Html::markup(QString::fromUtf8(title)), 1, 2);
    // The contractor takes two columns of the table, so this heading, the one below it and the
    // cell in each entry all span 2.
    headingCell(page, "stylLTR", "Kontrahent", 2);
    headingCell(page, "stylT", "Opis zdarzenia gospodarczego", 1, 2);
    writeUpperHeadings(page, columns);
    headingCell(page, "stylTR", "Uwagi", 1, 2);
    page.line("</TR><TR>");
    headingCell(page, "stylLTR", "Imię i nazwisko (firma), adres", 2);
    writeLowerHeadings(page, columns);
    page.line("</TR><TR>");
    // Six text columns, the amounts and the remarks are numbered: nine amounts give 1 to 16. The
    // classes repeat those of the columns above, with totals at 9 and last - 2, here 14, as
    // ledgerColumns places them.
    for (int number = 1, last = int(columns.size()) + 7; number <= last; ++number) {
        const bool totals = number == 5 || number == 9 || number == last - 2;
        headingCell(page,
                    number >= last - 1                ? "stylTR"
                        : totals                      ? "stylLTR"
                        : number == 6 || number == 10 ? "stylT"
                                                      : "stylLT",
                    number);
    }
    page.line("</TR></THEAD>");

    // `first` and `count` must lie within `entries`, since subspan doesn't check them.
    for (const BookEntry &entry : entries.subspan(book.first, size_t(book.count))) {
        page.line("<TR>");
        valueCell(page, "stylLT", "right", entry.lp);
        valueCell(page, "stylLT", "center", entry.date.day());
        valueCell(page, "stylLT", "left", Html::lines(texts.document.wrap(entry.document)));
        valueCell(page, "stylLTR", "left", Html::lines(texts.contractor.wrap(entry.contractor)), 2);
        valueCell(page, "stylT", "left", Html::lines(texts.eventOf(entry)));
        for (const IncomeColumn &column : columns) // a stocktaking of nothing is told
            amountCell(page, column.css, column.of(entry.sums),
                       entry.kind == EntryKind::Stocktaking && column.sums == QList{7}, FixedBgWhite);
        valueCell(page, "stylTR", "left", Html::lines(texts.remarks.wrap(entry.remarks)));
        page.line("</TR>");
    }
    // Three empty columns (number, day, document) put the label under the contractor and the
    // event.
    writeSums(page, columns, 3, book);
    page.line("</TABLE>");
}

void WriteRevenuePage(PageText &page, const QString &firm, const BookPage &book, std::span<const BookEntry> entries,
                      TextColumns &texts)
{
    const QList<IncomeColumn> columns = revenueRegisterColumns();
    WritePageHeader(page, firm, pageTitle("EWIDENCJA PRZYCHODÓW", book.month), book.number);

    openBookTable(page);
    page.line("<THEAD>");
    // Eleven columns: three texts, seven amounts from revenueRegisterColumns and the remarks,
    // which take the rest. A new amount column needs a width here, as this list doesn't grow by
    // itself.
    addWidths(page, {4, 8, 10, 9, 9, 9, 9, 9, 9, 9, 0});
    page.line("<TR>");
    for (const char *title : {"Lp", "Data", "Nr dowodu księgowego"})
        headingCell(page, "stylLT", Html::markup(QString::fromUtf8(title)), 1, 2);
    writeUpperHeadings(page, columns);
    headingCell(page, "stylTR", "Uwagi", 1, 2);
    page.line("</TR><TR>");
    writeLowerHeadings(page, columns);
    page.line("</TR></THEAD>");

    for (const BookEntry &entry : entries.subspan(book.first, size_t(book.count))) {
        page.line("<TR>");
        valueCell(page, "stylLT", "right", entry.lp);
        valueCell(page, "stylLT", "center", formatDate(entry.date));
        valueCell(page, "stylLT", "left", Html::lines(texts.document.wrap(entry.document)));
        // Not forced, so amounts of 0 leave their cells blank.
        writeAmounts(page, columns, entry.sums, false);
        valueCell(page, "stylTR", "left", Html::lines(texts.remarks.wrap(remarksWithAmount(entry))));
        page.line("</TR>");
    }
    // With no empty columns ahead, the label takes the place of number, date and document.
    writeSums(page, columns, 0, book);
    page.line("</TABLE>");
}
