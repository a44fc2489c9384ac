/*
 * Adds up ledger positions over the period of work by contract or event and by ledger column, and
 * prints them as tables for the current firm or a list of firms. Totals are read per firm as a map
 * from group to amounts by column, then given names and order, and written row by row into a table
 * that keeps its own running sum. The columns shown depend on the kind of books, so reading and
 * writing both ask the same function for them. A separate printout only counts the entries of each
 * firm. Each printout is one page, which must be saved before it is shown.
 */
#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/qztable.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "data/typednow.h"
#include "entries/books.h"
#include "entries/columns.h"
#include "print/books/longtable.h"
#include "print/books/summaries.h"
#include <QSet>
#include <map>

namespace {

/// The ledger columns that a kind of books has, as summaries show them. Some are followed by what others add up to.
struct ShownColumn {
    QList<int> columns;
    Html heading;
};

// The name is asked for one fixed day, so headings don't depend on the period printed. It is
// escaped before the line breaks go in, or the tags would be escaped too. The dash is replaced
// before the blanks, since otherwise its own blanks would already have become breaks.
Html columnHeading(int books, int column)
{
    QString name = LedgerColumnName(column, QDate(2007, 1, 1)).toHtmlEscaped();
    name.replace(" - ", "<br>");
    if (books <= 1)
        name.replace(" ", "<br>").replace("wynagrodzenia", "wynagr.").replace("pozost.", "pozost.<br>");
    return Html::markup(name);
}

QList<ShownColumn> shownColumns(int books)
{
    const LedgerColumns own = columnsOf(Books::Kind(books));
    QList<ShownColumn> shown;
    for (int column = 0; column <= remarkColumn; ++column) {
        const bool taxedAt20 = column == 21;
        if (!own.has(column) || column == advertisingColumn || (taxedAt20 && books != Books::RentalAtLumpSum))
            continue;
        shown << ShownColumn{{column}, columnHeading(books, column)};
        // A summing column follows the last of the columns it adds up, so it appears only when
        // that one is shown. Its numbers are positions counted from 0, while the heading counts
        // from 1: columns 6 and 7 stand under "7+8".
        if (books == 0 && column == 7)
            shown << ShownColumn{{6, 7}, "9<br>7+8"};
        else if (books == 0 && column == 13)
            shown << ShownColumn{{12, 13}, "14<br>12+13"};
        else if (books == 1 && column == 5)
            shown << ShownColumn{{0, 1, 2, 3, 4, 5}, "Razem<br>przychod"};
    }
    return shown;
}

/// What a row of the summary adds up: by column, the net amount and how many entries have it.
struct ColumnTotals {
    // A column without positions has no element here, which counts as zero.
    std::map<int, Currency> net;
    int entries = 0;

    Currency of(const ShownColumn &shown) const
    {
        // For the shown column {6, 7} with 100 in 6 and 20 in 7 this gives 120; with nothing in 7
        // it gives 100. The lookup is by find, as the method is const and must not add elements.
        Currency sum;
        for (const int column : shown.columns)
            if (const auto found = net.find(column); found != net.end())
                sum += found->second;
        return sum;
    }
    ColumnTotals &operator+=(const ColumnTotals &other)
    {
        for (const auto &[column, amount] : other.net)
            net[column] += amount;
        entries += other.entries;
        return *this;
    }
};
using NamedTotals = std::vector<std::pair<QString, ColumnTotals>>;

/// The positions of a firm's period by column, in groups by their key. Columns that its books don't have add nothing,
/// but their group is there.
std::map<int, ColumnTotals> readTotals(const ListedFirm &firm, ColumnsBy by)
{
    // Only the columns that stand for themselves; those that add up others hold no positions of
    // their own.
    QSet<int> shown;
    for (const ShownColumn &one : shownColumns(firm.books))
        if (one.columns.size() == 1)
            shown << one.columns.front();
    constexpr int noColumn = -1;
    const WorkDates &dates = session().dates();
    askAboutTyping(dates.periodBegin, dates.periodEnd, firm.folder);
    std::map<int, ColumnTotals> groups;
    for (const auto &[group, column, entries, net] :
         groupedColumns(firm.folder, by, dates.periodBegin, dates.periodEnd)) {
        // Made before the column is checked. So printTurnoverOfFirms can tell a firm without
        // positions, which it leaves out, from one whose positions all lie in columns that aren't
        // shown, which still gets a row.
        ColumnTotals &totals = groups[group];
        // Shown columns are numbered from 0, so a position without a column becomes -1 and is
        // passed over here. That is why the column can be dereferenced below.
        if (!shown.contains(column.value_or(noColumn)))
            continue;
        totals.net[*column] += net;
        totals.entries += entries;
    }
    return groups;
}

// Joins the totals, which are keyed by id, with the names of the dictionary. What the dictionary
// knows is taken out of the totals in the order of names; what then remains has no name and goes
// into one nameless row at the top. Ids 4 and 9 that are both called "Audyt" share one row.
NamedTotals readGroups(const ListedFirm &firm, ColumnsBy by)
{
    // A dictionary that firms share lies with the installation.
    const char *shared = by == ColumnsBy::Contract ? "KontraktGlobal" : "ZdarzGlobal";
    const char *table = by == ColumnsBy::Contract ? "KNTRKTKS" : "ZDARZEN";
    const bool global =
        database().value(QString(R"(SELECT "%1" FROM bin."FIRM" WHERE "@I"=?)").arg(shared), {firm.number}).toBool();
    auto totals = readTotals(firm, by);
    NamedTotals groups;
    // Compares with the last row only, so equal names must come one after another; the order of
    // the query sees to that.
    const auto add = [&groups](const QString &name, const ColumnTotals &one) {
        if (groups.empty() || groups.back().first != name)
            groups.emplace_back(name, ColumnTotals());
        groups.back().second += one;
    };
    NamedTotals named;
    for (const auto &[id, name] :
         rowsOf<int, QString>(QString(R"(SELECT "@I","%1" FROM %2."%3" ORDER BY "%1","@I")")
                                  .arg(by == ColumnsBy::Contract ? "Kontrakt" : "Zdarzenie",
                                       global ? "bin" : database().schema(firm.folder), table)))
        if (const auto found = totals.extract(id))
            named.emplace_back(name, found.mapped());
    for (const auto &[id, one] : totals) // without one, or with one that is gone
        add({}, one);
    for (const auto &[name, one] : named)
        add(name, one);
    return groups;
}

/// A table with a row for each group and the sum of each column.
class ColumnTable {
public:
    /// `before` are the headings over what names a row, with their widths in percent.
    ColumnTable(Page &page, int books, const QList<std::pair<Html, int>> &before)
        : m_page(page), m_columns(shownColumns(books)), m_before(int(before.size()))
    {
        openBookTable(page);
        page.line("<TR>");
        int named = 0;
        for (const auto &[title, width] : before) {
            heading(title, width);
            named += width;
        }
        // Two percent are kept for the number of entries, and the one added to the columns is
        // "Suma". With 18 percent for the name and 9 columns, each gets (98 - 18) / 10 = 8. The
        // division rounds down, so the widths may add up to less than 100.
        const int width = (98 - named) / (int(m_columns.size()) + 1);
        for (const ShownColumn &column : m_columns)
            heading(column.heading, width);
        heading("Suma", width);
        heading("Liczba wpisów", 2, "stylLTR");
        page.line("</TR>");
    }
    void addRow(const QList<Html> &names, const ColumnTotals &totals, bool sum = false)
    {
        m_page.line("<TR>");
        for (const Html &name : names)
            valueCell(m_page, "stylLT", sum || m_before == 1 ? "right" : "left",
                      sum ? Html("<B>") + name + "</B>" : name);
        for (const ShownColumn &column : m_columns)
            amount("stylLT", amountHtml(totals.of(column)), sum);
        // Adds the amounts themselves and not the cells above, where summing columns repeat
        // others: 100 and 20 are shown as 100, 20 and 120, but "Suma" is 120.
        Currency all;
        for (const auto &[column, net] : totals.net)
            all += net;
        amount("stylLT", amountHtml(all), true);
        amount("stylLTR", totals.entries, true);
        m_page.line("</TR>");
        // The closing row is handed m_totals itself, and adding it would double the sums.
        if (!sum)
            m_totals += totals;
    }
    void end(bool withTotals)
    {
        // The closing row has a single cell before the amounts, so it fits only a table with one
        // naming column. The table of firms has two and ends without it.
        if (withTotals)
            addRow({"RAZEM"}, m_totals, true);
        addThinRow(m_page, {{"stylT", m_before + int(m_columns.size()) + 2}});
        m_page.line("</TABLE>");
    }

private:
    void heading(const Html &title, int width, const char *css = "stylLT")
    {
        m_page.cell({.css = css,
                     .align = "center",
                     .valign = "middle",
                     .width = QString::number(width) + u'%',
                     .bg = CellBgLight},
                    headingText(title));
    }
    void amount(const char *css, const Html &text, bool bold)
    {
        m_page.cell({.css = css, .align = "right", .valign = "top", .bg = FixedBgWhite},
                    valueText(bold ? Html("<B>") + text + "</B>" : text, "right"));
    }

    // Not owned: the page must outlive the table.
    Page &m_page;
    QList<ShownColumn> m_columns;
    int m_before;
    ColumnTotals m_totals;
};

void writeSection(Page &page, const ListedFirm &firm, ColumnsBy by)
{
    // Such a firm gets a sentence in place of its table, so in a printout of several firms the
    // others still follow.
    if (firm.books > 3) {
        page.line("dla firm na pełnej księgowości nie można sporządzić zestawienia");
        return;
    }
    ColumnTable table(page, firm.books, {{by == ColumnsBy::Contract ? Html("Kontrakt") : Html("Zdarzenie"), 18}});
    for (const auto &[name, totals] : readGroups(firm, by))
        table.addRow({name}, totals);
    table.end(true);
}

/// One page of a printout over the period of work, from its title on.
class PeriodPage {
public:
    PeriodPage(int code, bool landscape, const char *prefix, const Html &title)
        : m_printout(code, PageSettings{.landscape = landscape}),
          m_page(openBookPage(m_printout, prefix, m_printout.addDocument(), title))
    {
        const WorkDates &dates = session().dates();
        m_page.line(Html("<DIV style=\"text-align:center;margin-bottom:7px;margin-top:10px;\">") + title
                    + " za okres od <B>" + formatDate(dates.periodBegin) + "</B> do <B>" + formatDate(dates.periodEnd)
                    + "</B></DIV>");
    }
    Page &page() { return m_page; }
    void show()
    {
        // The page is saved while the printout is still here; after the move nothing may be
        // written through page(), and show can't be called again.
        m_page.save();
        ShowPrintout(std::move(m_printout));
    }

private:
    // Must stay declared before the page: members are initialized in this order, and the page is
    // opened in this printout.
    Printout m_printout;
    Page m_page;
};

constexpr int columnsCode = 264;

} // namespace

void PrintColumnsByContract(ColumnsBy by)
{
    PeriodPage out(columnsCode, true, "_kk",
                   by == ColumnsBy::Contract ? Html("KONTRAKTY Z PODZIAŁEM NA KOLUMNY")
                                             : Html("ZDARZENIA Z PODZIAŁEM NA KOLUMNY"));
    const Firm &firm = session().firm();
    writeSection(out.page(), {firm.number, firm.name, firm.folder, DM().CurrentFirmValue("Ksiegowosc").toInt()}, by);
    out.show();
}

void printColumnsOfFirms(const QList<ListedFirm> &firms, ColumnsBy by)
{
    const bool contracts = by == ColumnsBy::Contract;
    PeriodPage out(columnsCode, true, "_bk", contracts ? Html("KONTRAKTY W FIRMACH") : Html("ZDARZENIA W FIRMACH"));
    Progress progress(2, int(firms.size()), contracts ? "Kontrakty w firmach" : "Zdarzenia w firmach", "Przygotowanie");
    for (const ListedFirm &firm : firms) {
        // Broken off, the printout is still shown with the firms that were done.
        if (!progress.step("Przygotowanie: " + firm.name))
            break;
        out.page().line(Html("<DIV style=\"margin-bottom:7px;margin-top:10px;\">Firma: <B>") + firm.name
                        + "</B> Nr:" + firm.number + "</DIV>");
        writeSection(out.page(), firm, by);
    }
    out.show();
}

void printTurnoverOfFirms(const QList<ListedFirm> &firms)
{
    PeriodPage out(columnsCode, true, "_bk", "OBROTY W FIRMACH");
    Progress progress(2, int(firms.size()), "Obroty w firmach", "Przygotowanie");
    // One pass for each kind of books, because each kind has its own columns and so needs its own
    // table. Firms with a kind above 3 match no pass and are left out.
    for (int books = 0; books <= 3; ++books) {
        std::optional<ColumnTable> table; // only where a firm has such books
        for (const ListedFirm &firm : firms) {
            // Once broken off, the remaining firms are passed over without leaving the loops, so a
            // table already begun is still ended below.
            if (firm.books != books || progress.broken())
                continue;
            progress.step("Przygotowanie: " + firm.name);
            ColumnTotals all;
            const auto byEvent = readTotals(firm, ColumnsBy::Event);
            if (byEvent.empty())
                continue;
            for (const auto &[event, totals] : byEvent)
                all += totals;
            if (!table)
                table.emplace(out.page(), books, QList<std::pair<Html, int>>{{"Firma", 24}, {"Nr", 2}});
            table->addRow({firm.name, firm.number}, all);
        }
        if (table) {
            table->end(false);
            out.page().line("<br>");
        }
    }
    out.show();
}

void printEntryCounts(const QList<ListedFirm> &firms)
{
    PeriodPage out(263, false, "_bi", "WPISY W FIRMACH");
    Page &page = out.page();
    openBookTable(page);
    page.line("<TR>");
    for (const auto &[title, width] : {std::pair{"Lp", "10%"}, std::pair{"Nazwa", "50%"}, std::pair{"Numer", "20%"},
                                       std::pair{"Liczba wpisów", "20%"}})
        page.cell({.css = width == std::string_view("20%") && title[0] == 'L' ? "stylLTR" : "stylLT",
                   .align = "center",
                   .width = width,
                   .bg = CellBgLight},
                  headingText(Html::markup(QString::fromUtf8(title))));
    page.line("</TR>");
    Progress progress(20, int(firms.size()), "Liczba wpisów w firmach", "Obliczanie");
    int place = 0, all = 0;
    for (const ListedFirm &firm : firms) {
        if (!progress.step("Obliczanie: " + firm.name))
            break;
        // Counts entries and not positions, whatever the kind of books; both the first and the
        // last day are included.
        const int count = database()
                              .value("SELECT count(*) FROM " + database().schema(firm.folder)
                                         + R"(."KSIEGA" WHERE "Data wpisu" BETWEEN ? AND ?)",
                                     {session().dates().periodBegin, session().dates().periodEnd})
                              .toInt();
        all += count;
        page.line("<TR>");
        valueCell(page, "stylLT", "right", ++place);
        valueCell(page, "stylLT", "left", firm.name);
        valueCell(page, "stylLT", "right", firm.number);
        valueCell(page, "stylLTR", "right", count);
        page.line("</TR>");
    }
    page.line("<TR>");
    // Two empty cells bring the label under "Numer" and the sum under the counts.
    valueCell(page, "stylT", "left", {});
    valueCell(page, "stylT", "left", {});
    valueCell(page, "stylT", "right", "Razem");
    valueCell(page, "stylBLTR", "right", all);
    page.line("</TR></TABLE>");
    out.show();
}
