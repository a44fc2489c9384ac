/*
 * Prints what contracts earned and cost in the period of work, either as one row of sums for each
 * contract or as a list of their positions with subtotals. The summary works from totals already
 * grouped by contract and column. The details read positions, measure how many lines of text each
 * needs, sort them by contract and only then lay them out in a long table. In both, the side of a
 * ledger column decides between revenue and expense, and positions without a contract stand under
 * id 0, ahead of the named ones. The choice of contract is applied separately in each path, so the
 * two must be kept in step.
 */
#include "base/formats.h"
#include "base/polish.h"
#include "core/opendatabase.h"
#include "core/qztable.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/typednow.h"
#include "engine/typedcolumns.h"
#include "entries/columns.h"
#include "print/books/longtable.h"
#include "print/books/monthreading.h"
#include "print/books/sidesums.h"
#include "print/books/summaries.h"
#include "print/columntext.h"
#include <QSet>
#include <map>

namespace {

// Used both for the widths of the printed columns and for measuring their texts. If the two
// differed, the heights reckoned for the rows would no longer match what is printed.
constexpr double textWidth = 16; // percent

/// What a contract earned and cost.
struct ContractSums {
    Currency revenue, expense;

    // Whatever isn't revenue is added to expense, so callers must first drop columns that belong
    // to neither side.
    void add(LedgerSide side, Currency net) { (side == RevenueSide ? revenue : expense) += net; }
    ContractSums &operator+=(const ContractSums &other)
    {
        revenue += other.revenue;
        expense += other.expense;
        return *this;
    }
};

// Writes the last two cells of a row, revenue and then expense; the caller opens and closes the
// row and fills the cells before them.
void writeSums(PageText &page, const ContractSums &sums, bool bold)
{
    for (const auto &[css, amount] : {std::pair{"stylLT", sums.revenue}, std::pair{"stylLTR", sums.expense}}) {
        const Html text = amountHtml(amount);
        page.cell({.css = css, .align = "right", .valign = "top"},
                  valueText(bold ? Html("<B>") + text + "</B>" : text, "right"));
    }
}

void writeTitle(PageText &page, int columns, const Html &period)
{
    page.line("<TR>");
    page.cell({.css = "stylP", .colspan = columns, .align = "center"},
              div("NaglowekG", Html("ZESTAWIENIE KONTRAKTÓW za ") + period));
    page.line("</TR>");
}

void writeHeadings(PageText &page, const QList<Html> &titles)
{
    page.line("<TR>");
    // The last title is known by its address, so it would be told apart even from another with the
    // same text.
    for (const Html &title : titles)
        page.cell({.css = &title == &titles.last() ? "stylLTR" : "stylLT", .align = "center", .bg = CellBgNormal},
                  headingText(title));
    page.line("</TR>");
}

/// Which positions KSIEGPOZ "p" of entries KSIEGA "k" the choice asks for, in these days.
struct Wanted {
    Wanted(const ContractChoice &choice, QDate from, QDate to) : values{from, to}
    {
        // The plain join drops positions without a contract, or with one that is gone from the
        // dictionary; the left join keeps them. The values must stay in the order of the question
        // marks: the two days, then the contract. With contract 5 and those without one also
        // wanted, positions whose contract is 5, 0 or null pass.
        const QString contracts = QzTable("KNTRKTKS").sqlName();
        sql = R"( FROM firm."KSIEGA" k JOIN firm."KSIEGPOZ" p ON p."@IKsiega"=k."@I")"
            + QString(choice.withoutContract ? " LEFT JOIN " : " JOIN ") + contracts
            + R"( c ON c."@I"=p."@IKontrakt" WHERE k."Data wpisu" BETWEEN ? AND ?)";
        if (choice.contract > 0) {
            sql += choice.withoutContract ? R"( AND (p."@IKontrakt"=? OR coalesce(p."@IKontrakt",0)=0))"
                                          : R"( AND p."@IKontrakt"=?)";
            values << choice.contract;
        }
    }
    QString sql;
    QVariantList values;
};

/// A position as the details list it.
struct ContractPosition {
    int column = 0;
    Currency net;
    // Empty when the entry has no number in the ledger.
    std::optional<int> ordinal;
    QDate entered;
    QString document, contractor, events;
    int height = 1; ///< in lines of text
};

using Positions = std::map<int, std::vector<ContractPosition>>; ///< by contract

struct ListedContract {
    int id = 0; ///< 0: those without one
    QString name;
    std::vector<ContractPosition> positions;
};

/// In their order, those without one first.
std::vector<std::tuple<int, QString>> contractNames()
{
    auto names = rowsOf<int, QString>(R"(SELECT "@I","Kontrakt" FROM )" + QzTable("KNTRKTKS").sqlName()
                                      + R"( ORDER BY "Kontrakt","@I")");
    // Gives the positions kept under id 0 a place in the order; without it they would be found by
    // nobody and not printed.
    names.insert(names.begin(), {0, QString()});
    return names;
}

// Walks the names and not the positions, which puts the contracts in the order of their names and
// leaves out those without positions. The positions are taken by value, as their lists are moved
// into the result.
std::vector<ListedContract> inOrder(Positions positions)
{
    std::vector<ListedContract> contracts;
    for (const auto &[id, name] : contractNames()) {
        const auto found = positions.find(id);
        if (found == positions.end())
            continue;
        // By ledger number, then date, then document in Polish order. An empty number is less than
        // any other, so entries without one come first. The sort is stable, so positions that are
        // equal in all three keep the order in which they were read.
        std::ranges::stable_sort(found->second, [](const ContractPosition &one, const ContractPosition &other) {
            if (const auto a = std::tie(one.ordinal, one.entered), b = std::tie(other.ordinal, other.entered); a != b)
                return a < b;
            return comparePolish(one.document, other.document) < 0;
        });
        contracts.push_back({id, name, std::move(found->second)});
    }
    return contracts;
}

/// Adds those of these days. `text` measures document, contractor and events, which are equally wide.
void readInto(Positions &positions, const ContractChoice &choice, QDate from, QDate to, ColumnText &text)
{
    const Wanted wanted(choice, from, to);
    QString sql = wanted.sql;
    // Puts two more joins before the condition, relying on the exact text that Wanted writes
    // there; if that changes, "o" and "z" are missing from the query. The joins bring no question
    // marks, so the values still fit. As left joins they keep entries without a contractor or
    // event.
    sql.replace(" WHERE k.",
                " LEFT JOIN " + QzTable("KONTRAH").sqlName() + R"( o ON o."@I"=k."@IKontrah" LEFT JOIN )"
                    + QzTable("ZDARZEN").sqlName() + R"( z ON z."@I"=k."@IZdarzenie1" WHERE k.)");
    Statement row(database(),
                  R"(SELECT c."@I",p."Kolumna",p."Netto",k."Lp",k."Data wpisu",k."Nr dowodu",o."Skrot",z."Zdarzenie",
                     k."Zdarzenie2")"
                      + sql + R"( ORDER BY k."Data wpisu",k."@I",p."@I")");
    row.bindAll(wanted.values);
    while (row.step()) {
        const QDate entered = dateAt(row, 4);
        const auto ordinal = isNullAt(row, 3) ? std::nullopt : std::optional(int(row.integer(3)));
        ContractPosition position{int(row.integer(1)), amountAt(row, 2), ordinal, entered,
                                  textAt(row, 5),      textAt(row, 6)};
        QStringList events{textAt(row, 7), textAt(row, 8)};
        // An empty text would otherwise count as a line and leave a blank one between or beside
        // the events.
        events.removeAll(QString());
        int lines = 0;
        for (const QString &event : events)
            lines += text.lineCount(event);
        position.events = events.join(u'\n');
        // Events stand one below the other, so their lines are added, while the other texts stand
        // beside them. Events of 2 and 1 lines next to a document of 1 and a contractor of 2 make
        // a height of 3.
        position.height = std::max({1, lines, text.lineCount(position.document), text.lineCount(position.contractor)});
        positions[int(row.integer(0))].push_back(std::move(position));
    }
}

void writePosition(PageText &page, int number, const ContractPosition &position, const ContractSums &sums)
{
    const auto text = [&page](const Html &content, const char *align = "left") {
        page.cell({.css = "stylLT", .align = align, .valign = "top"}, valueText(content));
    };
    page.line("<TR>");
    text(number, "right");
    text(position.ordinal ? QString::number(*position.ordinal) : QString(), "right");
    text(formatDate(position.entered), "center");
    text(position.document);
    text(position.contractor);
    text(Html::lines(position.events));
    text(LedgerColumnShortName(position.column));
    writeSums(page, sums, false);
    page.line("</TR>");
}

void writeDetails(Printout &printout, const Html &period, std::vector<ListedContract> contracts)
{
    constexpr int columns = 9, before = 7;
    printout.addDocument();
    LongTable table(
        printout, "_pr", "Zestawienie kontraktów",
        [&](PageText &page) {
            // Together 100 percent: 3 + 8 + 8, three times 16, then 5 + 14 + 14.
            addWidths(page, {3, 8, 8, textWidth, textWidth, textWidth, 5, 14, 14});
            writeTitle(page, columns, period);
        },
        linesOnSheet(printout.settings));
    const auto writeTotal = [&table](const Html &label, const ContractSums &sums, const char *css, CellBg bg) {
        PageText &page = table.next();
        page.line("<TR>");
        page.cell({.css = css, .colspan = before, .align = "right", .valign = "top", .bg = bg}, valueText(label));
        writeSums(page, sums, true);
        page.line("</TR>");
    };

    int number = 0; // through all contracts
    ContractSums all;
    for (ListedContract &contract : contracts) {
        PageText &head = table.next(3); // not without its first row
        head.line("<TR>");
        head.cell({.css = "stylLTR", .colspan = columns, .valign = "top", .bg = CellBgDark}, valueText(contract.name));
        head.line("</TR>");
        writeHeadings(
            head, {"Lp", "Lp (w Księdze)", "Data", "Nr dowodu", "Kontrahent", "Opis", "Kol.", "PRZYCHÓD", "ROZCHÓD"});
        ContractSums sums;
        for (ContractPosition &position : contract.positions) {
            // A position in a column of neither side gets no row and no number, and is in no sum.
            const auto side = sideOf(position.column);
            if (!side)
                continue;
            ContractSums one;
            one.add(*side, position.net);
            sums += one;
            // Copied first, because the position is moved into the function in the same call, and
            // the order in which arguments are evaluated isn't fixed.
            const int height = position.height;
            // The function holds its own number, sums and position, so the row doesn't depend on
            // variables of the loop. The number is counted up here, when the row is added, and not
            // when it is written.
            table.add(height, [number = ++number, one, position = std::move(position)](PageText &page) {
                writePosition(page, number, position, one);
            });
        }
        addThinRow(table.next(), {{"stylT", before}, {"stylLTR", columns - before}});
        writeTotal({}, sums, "stylP", NoBg);
        addThinRow(table.next(), {{"stylP", before}, {"stylT", columns - before}});
        all += sums;
    }
    writeTotal("RAZEM", all, "stylLT", CellBgLight);
    addThinRow(table.next(), {{"stylT", columns}});
    table.end();
}

} // namespace

void printContractSummary(const ContractChoice &choice)
{
    constexpr int columns = 3;
    const WorkDates &dates = session().dates();
    askAboutTyping(dates.periodBegin, dates.periodEnd);
    Printout printout(245, PageSettings{.fontSize = 12});
    printout.addDocument();
    LongTable table(printout, "_pr", "Zestawienie kontraktów", [](PageText &page) {
        addWidths(page, {40, 30, 30});
        writeTitle(page, columns, periodPhrase());
        writeHeadings(page, {"KONTRAKT", "PRZYCHÓD", "ROZCHÓD"});
    });
    const auto writeRow = [&table](const Html &name, const ContractSums &sums, bool total) {
        PageText &page = table.next();
        page.line("<TR>");
        page.cell({.css = "stylLT", .align = "right", .valign = "top", .bg = total ? CellBgLight : NoBg},
                  valueText(name));
        writeSums(page, sums, total);
        page.line("</TR>");
    };

    const auto groups =
        groupedColumns(database().firmFolder(), ColumnsBy::Contract, dates.periodBegin, dates.periodEnd);
    const auto names = contractNames();
    QSet<int> known;
    for (const auto &[id, name] : names)
        known << id;
    std::map<int, ContractSums> sums;
    ContractSums all;
    for (const GroupedColumn &one : groups) {
        // A contract that the dictionary no longer has counts as none, as it does in the left join
        // of the details.
        const int contract = known.contains(one.group) ? one.group : 0;
        // Asks for the group as it was read, not for the contract it was turned into. With
        // contract 5 chosen, a group 77 that is gone from the dictionary is left out, though it
        // would fall under 0.
        const bool isWanted = choice.contract <= 0 || one.group == choice.contract || one.group == 0;
        if (!isWanted || (contract == 0 && !choice.withoutContract))
            continue;
        ContractSums &its = sums[contract];
        if (const auto side = sideOf(one.column.value_or(0))) {
            its.add(*side, one.net);
            all.add(*side, one.net);
        }
    }
    // The sums are ordered by id, so the rows are written by going through the names.
    for (const auto &[id, name] : names)
        if (const auto found = sums.find(id); found != sums.end())
            writeRow(name, found->second, false);
    addThinRow(table.next(), {{"stylLTR", columns}});
    writeRow("RAZEM", all, true);
    addThinRow(table.next(), {{"stylT", columns}});
    table.end();
    ShowPrintout(std::move(printout));
}

void printContractDetails(const ContractChoice &choice)
{
    Printout printout(246);
    Positions read;
    ColumnText text(printout.settings, textWidth);
    // The positions of all calls are gathered before they are sorted, since those of one contract
    // may come from different stretches of days.
    const Html period =
        readPeriodOfWork(printout.name(), [&](QDate from, QDate to) { readInto(read, choice, from, to, text); });
    writeDetails(printout, period, inOrder(std::move(read)));
    ShowPrintout(std::move(printout));
}
