#include "print/books/registerpages.h"
#include "base/dates.h"
#include "print/books/datescell.h"
#include "print/books/frame.h"
#include "print/books/registerlayout.h"
#include <algorithm>

namespace {

const QString dailySales = "SPRZEDAŻ DZIENNA - PARAGONY"; // the contractor of sales by fiscal receipts has no NIP

DatesForm formOf(const RegisterHeading &heading)
{
    if (!heading.options.shortForm)
        return DatesForm::Lines;
    const bool oneLine = heading.book == Book::TaxiVat || heading.book == Book::ForeignSalesVat;
    return oneLine ? DatesForm::OneLine : DatesForm::TwoLines;
}

QString contractorText(const BookEntry &entry, const RegisterHeading &heading)
{
    if (entry.nip.isEmpty() || entry.contractor == dailySales)
        return entry.contractor;
    return heading.options.shortForm ? entry.contractor + ", " + entry.nip
                                     : entry.contractor.trimmed() + "\nNIP: " + entry.nip;
}

Html periodText(const RegisterHeading &heading, TRokMiesiac month)
{
    if (!heading.quarterly)
        return Html("za miesiąc <B>") + MonthName(month.miesiac) + "&nbsp;" + month.rok + "</B>";
    return Html("za <B>") + QuarterRoman(month.rok, month.miesiac) + " kwartał " + month.rok + "</B> ("
        + MonthName(month.miesiac) + ")";
}

Html filterText(const RegisterOptions &options)
{
    if (options.laterPeriods)
        return ", <b>Tylko pozycje do rozliczenia w następnych okresach</b>";
    if (options.badDebtsOnly)
        return ", <b>Tylko korekty ze złych długów</b>";
    if (options.entryDates == RegisterOptions::SameMonth)
        return ", Daty wpisu: <b>tylko z bieżącego miesiąca</b>";
    if (options.entryDates == RegisterOptions::EarlierMonths)
        return ", Daty wpisu: <b>tylko z poprzednich miesięcy</b>";
    return {};
}

Html titleOf(const RegisterLayout &layout, const RegisterHeading &heading, TRokMiesiac month)
{
    Html title = layout.title + periodText(heading, month) + filterText(heading.options);
    if (!heading.branch.isEmpty())
        title += Html(", Oddział: <B>") + heading.branch + "</B>";
    if (heading.book == Book::PurchaseVat && heading.options.purchases == RegisterOptions::OnlyFixedAssets)
        title += ", <B>tylko zakup środków trw.</B>";
    if (heading.book == Book::PurchaseVat && heading.options.purchases == RegisterOptions::NoFixedAssets)
        title += ", <B>bez zakupu środków trw.</B>";
    return title;
}

/// Writes the table of one page.
class RegisterTable {
public:
    RegisterTable(PageText &page, const RegisterLayout &layout, const RegisterHeading &heading, TextColumns &texts)
        : m_page(page), m_layout(layout), m_heading(heading), m_texts(texts)
    {
    }

    void writeHeadings()
    {
        addWidths(m_page, m_layout.widths);
        int rows = 1;
        for (const RegisterColumn &column : m_layout.columns)
            rows = std::max(rows, int(column.headings.size()));
        for (int row = 0; row < rows; ++row) {
            m_page.line("<TR>");
            if (row == 0)
                for (const Html &title : fixedTitles())
                    headingCell(m_page, "stylLT", title, 1, rows);
            writeHeadingRow(row, rows);
            m_page.line("</TR>");
        }
    }

    void writeEntry(const BookEntry &entry, int lp)
    {
        const int rows = entry.receipt ? 2 : 1;
        m_page.line("<TR>");
        const auto cell = [&](const Html &content, const char *align) {
            m_page.cell({.css = "stylLT", .rowspan = rows, .align = align, .valign = "top"}, valueText(content));
        };
        m_page.cell({.css = "stylLT", .align = "right", .valign = entry.receipt ? "bottom" : "top"},
                    valueText(Html(lp) + (entry.badDebt ? Html("<br>ZD") : Html())));
        cell(datesCell(entry, formOf(m_heading), m_layout.fourDates), "center");
        const QString event = m_texts.eventOf(entry);
        cell(Html::lines(m_texts.document.wrap(entry.document) + (event.isEmpty() ? "" : "\n") + event), "left");
        cell(Html::lines(m_texts.contractor.wrap(contractorText(entry, m_heading))), "left");
        writeAmounts(entry.sums, false, rows);
        m_page.line("</TR>");
        if (entry.receipt) {
            m_page.line("<TR>");
            m_page.cell({.css = "stylL", .align = "center", .valign = "bottom"}, valueText("PF"));
            m_page.line("</TR>");
        }
    }

    void writeSum(const Html &label, const BookSums &sums)
    {
        m_page.line("<TR>");
        m_page.cell({.css = "stylP", .colspan = 2}, {});
        m_page.cell({.css = "stylLT", .colspan = 2, .align = "right"}, headingText(label));
        writeAmounts(sums, true);
        m_page.line("</TR>");
    }

    void writeTotals(const BookPage &page)
    {
        const int columns = m_layout.columnCount();
        addThinRow(m_page, {{"stylT", columns}});
        const bool settled = m_heading.quarterly ? page.quarterEnds : page.monthEnds;
        const Html period = m_heading.quarterly ? Html(") - suma kwartału") : Html(") - suma miesiąca");
        const std::pair<Html, const BookPage::Apart &> listed[] = {
            {"PF - faktury do paragonów fiskalnych (", page.receipts}, {"ZD - złe długi (", page.badDebts}};
        for (const auto &[label, apart] : listed) {
            if (apart.count == 0 || !settled)
                continue;
            writeSum(label + apart.count + period, apart.sums);
            addThinRow(m_page, {{"stylP", 2}, {"stylT", columns - 2}});
        }
        writeSum("Suma strony", page.page);
        writeSum("Przeniesienie z poprzedniej strony", page.before);
        writeSum("Razem od początku miesiąca", page.monthSums);
        if (m_heading.quarterly)
            writeSum("Razem od początku kwartału", page.total());
        addThinRow(m_page, {{"stylP", 2}, {"stylT", columns - 2}});
    }

private:
    QList<Html> fixedTitles() const
    {
        const bool shortForm = m_heading.options.shortForm;
        const Html dates = isSalesRegister(m_heading.book)
            ? Html("&nbsp;&nbsp;Data&nbsp;VAT&nbsp;&nbsp;<BR>Wystaw.<BR>Sprzedaży")
            : !m_layout.fourDates ? Html("&nbsp;&nbsp;Data&nbsp;VAT&nbsp;&nbsp;<BR>Wystaw.<BR>Otrzym.")
            : shortForm
            ? Html("Daty<br>VAT&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;Wystawienia<BR>Otrzymania&nbsp;Sprzedaży")
            : Html("&nbsp;&nbsp;Data&nbsp;VAT&nbsp;&nbsp;<BR>Wystaw.<BR>Otrzym.<BR>Sprzed.");
        return {"Lp", dates, shortForm ? Html("Nr dokum.") : Html("Nr dokumentu<BR>Opis zdarzenia"),
                shortForm ? Html("Dane kontrahenta<BR>(Skrót nazwy, NIP)")
                          : Html("Dane kontrahenta<BR>(nazwa, adres, NIP)"),
                isSalesRegister(m_heading.book) ? Html("Wartość sprzedaży brutto") : Html("Wartość<br>brutto")};
    }

    /// The headings of one row: a cell spans the columns that share it, and the last one of a column goes down to the
    /// end.
    void writeHeadingRow(int row, int rows)
    {
        const auto &columns = m_layout.columns;
        for (int first = 0, next; first < columns.size(); first = next) {
            next = first + 1;
            const QList<Html> &headings = columns[first].headings;
            if (row >= headings.size())
                continue;
            const bool lowest = row + 1 == headings.size();
            while (!lowest && next < columns.size()
                   && columns[next].headings.mid(0, row + 1) == headings.mid(0, row + 1))
                ++next;
            const bool left = QLatin1String(columns[first].css).contains(u'L');
            const bool right = QLatin1String(columns[next - 1].css).endsWith(u'R');
            m_page.cell({.css = left ? (right ? "stylLTR" : "stylLT") : (right ? "stylTR" : "stylT"),
                         .colspan = next - first,
                         .rowspan = lowest ? rows - row : 1,
                         .align = "center",
                         .bg = lowest ? CellBgLight : CellBgNormal},
                        headingText(headings[row]));
        }
    }

    void writeAmounts(const BookSums &sums, bool forced, int rows = 1)
    {
        const auto amount = [&](const char *css, Currency value) {
            m_page.cell({.css = css, .rowspan = rows, .align = "right", .valign = forced ? "" : "top"},
                        valueText(CurrencyOrText("&nbsp;", forced, value), "right"));
        };
        Currency gross;
        for (const int sum : m_layout.gross)
            gross += sums[sum];
        amount("stylLT", gross);
        for (const RegisterColumn &column : m_layout.columns)
            amount(column.css, sums[column.sum]);
    }

    PageText &m_page;
    const RegisterLayout &m_layout;
    const RegisterHeading &m_heading;
    TextColumns &m_texts;
};

} // namespace

TextColumns registerTexts(const RegisterHeading &heading, TRokMiesiac month, const PageSettings &settings)
{
    const QList<double> widths = registerLayout(heading.book, month, heading.options.shortForm).widths;
    const ColumnText document(settings, widths[2]), contractor(settings, widths[3]);
    return {document, contractor, document, contractor};
}

void measureRegister(std::span<BookEntry> entries, const RegisterHeading &heading, TextColumns &texts)
{
    for (BookEntry &entry : entries) {
        entry.lines = std::max({datesLines(entry, formOf(heading), hasFourDates(heading.book, entry.date.year())),
                                texts.document.lineCount(entry.document) + texts.eventLines(entry),
                                texts.contractor.lineCount(contractorText(entry, heading))});
        if (entry.receipt || entry.badDebt) // "PF" and "ZD" stand on a line of their own
            entry.lines = std::max(entry.lines, 2);
    }
}

void writeRegisterPage(PageText &out, const QString &firm, const RegisterHeading &heading, const BookPage &page,
                       std::span<const BookEntry> entries, TextColumns &texts)
{
    const RegisterLayout layout = registerLayout(heading.book, page.month, heading.options.shortForm);
    WritePageHeader(out, firm, titleOf(layout, heading, page.month), page.number);
    openBookTable(out);
    RegisterTable table(out, layout, heading, texts);
    out.line("<THEAD>");
    table.writeHeadings();
    out.line("</THEAD>");
    for (int i = 0; i < page.count; ++i)
        table.writeEntry(entries[page.first + size_t(i)], page.firstLp + i);
    table.writeTotals(page);
    out.line("</TABLE>");
}
