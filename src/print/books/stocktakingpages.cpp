#include "base/dates.h"
#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "data/typednow.h"
#include "entries/columnsums.h"
#include "entries/stocktakings.h"
#include "print/books/longtable.h"
#include "print/books/stocktaking.h"
#include "print/books/summaries.h"
#include <map>

namespace {

std::vector<Stocktaking> stocktakings(int firstYear, QDate to)
{
    const QString sql = // the kind stands in it, so that their index serves
        QString(R"(SELECT k."Data wpisu", sum(p."Netto") FROM firm."KSIEGA" k
                   JOIN firm."KSIEGPOZ" p ON p."@IKsiega"=k."@I"
                   WHERE p."Kolumna"=? AND k."Rodzaj"=%1 AND k."Data wpisu" BETWEEN ? AND ?
                   GROUP BY k."Data wpisu", k."@I" ORDER BY k."Data wpisu", k."@I")")
            .arg(int(EntryKind::Stocktaking));
    std::vector<Stocktaking> taken;
    for (const auto &[day, net] : rowsOf<QDate, Currency>(sql, {stocktakingColumn, QDate(firstYear - 1, 12, 31), to}))
        taken.push_back({day, net});
    beginWithOpeningStock(taken, firstYear, DM().CurrentFirmValue("Data rozp. działalności").toDate());
    return taken;
}

QDate firstEntry(QDate from, QDate to)
{
    return database()
        .value(R"(SELECT min("Data wpisu") FROM firm."KSIEGA" WHERE "Data wpisu" BETWEEN ?1 AND ?2)", {from, to})
        .toDate();
}

/// Net amounts by ledger column. Those of each year are known by days.
std::map<int, Currency> columnSums(QDate from, QDate to)
{
    std::map<int, Currency> sums;
    for (QDate day = firstEntry(from, to); day.isValid(); day = firstEntry(QDate(day.year() + 1, 1, 1), to))
        for (const auto &[place, net] : daySumsOf(database().firmFolder(), day.year()))
            if (DateInRange(place.first, from, to))
                sums[place.second] += net;
    return sums;
}

class BlockWriter {
public:
    explicit BlockWriter(PageText &page) : m_page(page) { }

    void title(const Html &text)
    {
        m_page.line("<TR>");
        m_page.cell({.css = "stylP"}, {});
        m_page.cell({.css = "stylP", .colspan = 3, .valign = "bottom", .height = "30"},
                    Html("<DIV style=\"font-size:small;\">") + text + "</DIV>");
        m_page.line("</TR>");
    }
    void row(const Html &number, const Html &label, const Html &value)
    {
        m_page.line("<TR>");
        m_page.cell({.css = "stylP"}, {});
        m_page.cell({.css = "stylLT", .align = "center", .bg = CellBgLight}, headingText(number));
        m_page.cell({.css = "stylLT", .align = "left", .bg = FixedBgWhite}, headingText(label));
        m_page.cell({.css = "stylLTR", .align = "right", .bg = FixedBgWhite}, valueText(value, "right"));
        m_page.line("</TR>");
    }
    void total(const Html &label, Currency value)
    {
        m_page.line("<TR>");
        m_page.cell({.css = "stylP"}, {});
        m_page.cell({.css = "stylLT", .colspan = 2, .align = "left", .bg = CellBgNormal}, headingText(label));
        m_page.cell({.css = "stylLTR", .align = "right", .bg = FixedBgWhite},
                    valueText(Html("<B>") + amountHtml(value) + "</B>", "right"));
        m_page.line("</TR>");
    }
    void end() { addThinRow(m_page, {{"stylP", 1}, {"stylT", 3}, {"stylP", 1}}); }

private:
    PageText &m_page;
};

Html valueOf(const std::optional<StocktakingBlock::Value> &taken)
{
    return taken ? CurrencyOrText({}, true, taken->value) : Html();
}

Html dayOf(const std::optional<StocktakingBlock::Value> &taken)
{
    return taken ? Html("na dzień <B>") + formatDate(taken->day) + "</B>" : Html();
}

void writeBlock(PageText &page, const StocktakingBlock &block, bool margin)
{
    std::map<int, Currency> sums = columnSums(block.from, block.to);
    const Currency opening = block.opening ? block.opening->value : Currency();
    const Currency closing = block.closing ? block.closing->value : Currency();
    const bool advertising = block.from.year() < 2007; // it had a column of its own
    int number = 10;

    BlockWriter table(page);
    table.title(Html(block.total ? Html("RAZEM DOCHÓD") : Html("DOCHÓD")) + " za okres od <B>" + formatDate(block.from)
                + "</B> do <B>" + formatDate(block.to) + "</B>");
    table.row("7", "Sprzedaż towarów i usług", amountHtml(sums[6]));
    table.row("8", "Pozostałe przychody", amountHtml(sums[7]));
    table.total("<B>PRZYCHÓD</B> (7+8)", sums[6] + sums[7]);
    table.row("rp", Html("Remanent początkowy ") + dayOf(block.opening), valueOf(block.opening));
    table.row(number++, "Zakup towarów handlowych i materiałów", amountHtml(sums[9]));
    table.row(number++, "Koszty uboczne zakupu", amountHtml(sums[10]));
    if (advertising)
        table.row(number++, "Koszty reprezentacji i reklamy", amountHtml(sums[11]));
    table.row(number++, "Wynagrodzenia w gotówce", amountHtml(sums[12]));
    table.row(number, "Pozostałe wydatki", amountHtml(sums[13]));
    table.row("rk", Html("Remanent końcowy ") + dayOf(block.closing), valueOf(block.closing));

    const Currency costs = sums[9] + sums[10] + sums[11] + sums[12] + sums[13] + opening - closing;
    table.total(Html("<B>KOSZTY UZYSKANIA</B> (rp+10+...+") + number + "-rk)", costs);
    table.total("<B>DOCHÓD </B>(Przychód-Koszty)", sums[6] + sums[7] - costs);
    if (margin) {
        const Currency goods = opening + sums[9] - closing;
        table.total("<B>MARŻA</B> ((7-(rp+10-rk)))*100/(rp+10-rk). %",
                    goods.isZero() ? goods : (sums[6] - goods).share(100, 1).share(Currency(1), goods, 2));
    }
    table.end();
}

} // namespace

void PrintRemanentSummary(bool margin)
{
    const QDate begin = session().dates().periodBegin, end = session().dates().periodEnd;
    askAboutTyping(QDate(begin.year() - 1, 12, 31), end); // from the first stocktaking that may count
    Printout printout(235);
    printout.addDocument();
    LongTable table(printout, "_pr", "Zestawienie remanentów", [margin](PageText &page) {
        addWidths(page, {13, 11, 44, 25, 7});
        page.line("<TR>");
        page.cell({.css = "stylP", .colspan = 5, .align = "center"},
                  div("NaglowekG",
                      margin ? Html("ZESTAWIENIE REMANENTÓW Z WYLICZENIEM MARŻY") : Html("ZESTAWIENIE REMANENTÓW")));
        page.line("</TR>");
    });
    for (const StocktakingBlock &block : stocktakingBlocks(stocktakings(begin.year(), end), begin, end))
        writeBlock(table.next(), block, margin);
    table.end();
    ShowPrintout(std::move(printout));
}
