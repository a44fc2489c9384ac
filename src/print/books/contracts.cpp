#include "base/formats.h"
#include "core/opendatabase.h"
#include "core/qztable.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "ledger/columns.h"
#include "ledger/ordinals.h"
#include "print/books/longtable.h"
#include "print/books/sidesums.h"
#include "print/books/summaries.h"

namespace {

/// What a contract earned and cost.
struct ContractSums {
    Currency revenue, expense;

    void add(LedgerSide side, Currency net) { (side == RevenueSide ? revenue : expense) += net; }
    ContractSums &operator+=(const ContractSums &other)
    {
        revenue += other.revenue;
        expense += other.expense;
        return *this;
    }
};

void writeSums(PageText &page, const ContractSums &sums, bool bold)
{
    for (const auto &[css, amount] : {std::pair{"stylLT", sums.revenue}, std::pair{"stylLTR", sums.expense}}) {
        const Html text = amountHtml(amount);
        page.cell({.css = css, .align = "right", .valign = "top"},
                  valueText(bold ? Html("<B>") + text + "</B>" : text, "right"));
    }
}

void writeTitle(PageText &page, int columns)
{
    page.line("<TR>");
    page.cell({.css = "stylP", .colspan = columns, .align = "center"},
              div("NaglowekG", Html("ZESTAWIENIE KONTRAKTÓW za ") + periodPhrase()));
    page.line("</TR>");
}

void writeHeadings(PageText &page, const QList<Html> &titles)
{
    page.line("<TR>");
    for (const Html &title : titles)
        page.cell({.css = &title == &titles.last() ? "stylLTR" : "stylLT", .align = "center", .bg = CellBgNormal},
                  headingText(title));
    page.line("</TR>");
}

struct ContractPosition {
    int column;
    Currency net;
    QString ordinal;
    QDate entered;
    QString document, contractor, event, otherEvent;
};

struct ListedContract {
    int id; ///< 0: those without one
    QString name;
    std::vector<ContractPosition> positions;
};

/// The positions of the period that the choice asks for, by contract.
std::vector<ListedContract> contractsOf(const ContractChoice &choice)
{
    QString condition = R"( WHERE k."Data wpisu" BETWEEN ? AND ?)";
    QVariantList values{session().dates().periodBegin, session().dates().periodEnd};
    if (choice.contract > 0) {
        condition += choice.withoutContract ? R"( AND (p."@IKontrakt"=? OR coalesce(p."@IKontrakt",0)=0))"
                                            : R"( AND p."@IKontrakt"=?)";
        values << choice.contract;
    }
    std::vector<ListedContract> contracts;
    for (const auto &[id, name, column, net, ordinal, entered, document, contractor, event, otherEvent] :
         rowsOf<int, QString, int, Currency, QString, QDate, QString, QString, QString, QString>(
             R"(SELECT c."@I", c."Kontrakt", p."Kolumna", p."Netto", )" + numberSql("k")
                 + R"(, k."Data wpisu", k."Nr dowodu", o."Skrot", z."Zdarzenie", k."Zdarzenie2"
                    FROM firm."KSIEGA" k JOIN firm."KSIEGPOZ" p ON p."@IKsiega"=k."@I")"
                 + (choice.withoutContract ? " LEFT JOIN " : " JOIN ") + QzTable("KNTRKTKS").SqlName()
                 + R"( c ON c."@I"=p."@IKontrakt" LEFT JOIN )" + QzTable("KONTRAH").SqlName()
                 + R"( o ON o."@I"=k."@IKontrah" LEFT JOIN )" + QzTable("ZDARZEN").SqlName()
                 + R"( z ON z."@I"=k."@IZdarzenie1")" + condition + R"( ORDER BY c."Kontrakt", c."@I", )"
                 + numberSql("k") + R"(, k."Data wpisu", k."Nr dowodu")",
             values)) {
        if (contracts.empty() || contracts.back().id != id)
            contracts.push_back({id, name, {}});
        contracts.back().positions.push_back({column, net, ordinal, entered, document, contractor, event, otherEvent});
    }
    return contracts;
}

} // namespace

void PrintContractSummary(const ContractChoice &choice)
{
    constexpr int columns = 3;
    Printout printout(245, PageSettings{.fontSize = 12});
    printout.addDocument();
    LongTable table(printout, "_pr", "Zestawienie kontraktów", [](PageText &page) {
        addWidths(page, {40, 30, 30});
        writeTitle(page, columns);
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

    ContractSums all;
    for (const ListedContract &contract : contractsOf(choice)) {
        ContractSums sums;
        for (const ContractPosition &position : contract.positions)
            if (const auto side = sideOf(position.column))
                sums.add(*side, position.net);
        writeRow(contract.name, sums, false);
        all += sums;
    }
    addThinRow(table.next(), {{"stylLTR", columns}});
    writeRow("RAZEM", all, true);
    addThinRow(table.next(), {{"stylT", columns}});
    table.end();
    ShowPrintout(std::move(printout));
}

void PrintContractDetails(const ContractChoice &choice)
{
    constexpr int columns = 9, before = 7;
    Printout printout(246);
    printout.addDocument();
    LongTable table(printout, "_pr", "Zestawienie kontraktów", [](PageText &page) {
        addWidths(page, {3, 8, 8, 16, 16, 16, 5, 14, 14});
        writeTitle(page, columns);
    });
    const auto writeTotal = [&table](const Html &label, const ContractSums &sums, const char *css, CellBg bg) {
        PageText &page = table.next();
        page.line("<TR>");
        page.cell({.css = css, .colspan = before, .align = "right", .valign = "top", .bg = bg}, valueText(label));
        writeSums(page, sums, true);
        page.line("</TR>");
    };

    int number = 0; // through all contracts
    ContractSums all;
    for (const ListedContract &contract : contractsOf(choice)) {
        PageText &head = table.next(3); // not without its first row
        head.line("<TR>");
        head.cell({.css = "stylLTR", .colspan = columns, .valign = "top", .bg = CellBgDark}, valueText(contract.name));
        head.line("</TR>");
        writeHeadings(
            head, {"Lp", "Lp (w Księdze)", "Data", "Nr dowodu", "Kontrahent", "Opis", "Kol.", "PRZYCHÓD", "ROZCHÓD"});
        ContractSums sums;
        for (const ContractPosition &position : contract.positions) {
            const auto side = sideOf(position.column);
            if (!side)
                continue;
            ContractSums one;
            one.add(*side, position.net);
            sums += one;
            PageText &page = table.next();
            const auto text = [&page](const Html &content, const char *align = "left") {
                page.cell({.css = "stylLT", .align = align, .valign = "top"}, valueText(content));
            };
            QStringList events{position.event, position.otherEvent};
            events.removeAll(QString());
            page.line("<TR>");
            text(++number, "right");
            text(position.ordinal, "right");
            text(formatDate(position.entered), "center");
            text(position.document);
            text(position.contractor);
            text(Html::lines(events.join(u'\n')));
            text(LedgerColumnShortName(position.column));
            writeSums(page, one, false);
            page.line("</TR>");
        }
        addThinRow(table.next(), {{"stylT", before}, {"stylLTR", columns - before}});
        writeTotal({}, sums, "stylP", NoBg);
        addThinRow(table.next(), {{"stylP", before}, {"stylT", columns - before}});
        all += sums;
    }
    writeTotal("RAZEM", all, "stylLT", CellBgLight);
    addThinRow(table.next(), {{"stylT", columns}});
    table.end();
    ShowPrintout(std::move(printout));
}
