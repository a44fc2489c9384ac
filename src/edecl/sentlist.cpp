#include "edecl/sentlist.h"

#include "base/dates.h"
#include "base/formats.h"
#include "base/polish.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/typedrows.h"
#include "edecl/firmfilings.h"
#include "print/books/longtable.h"
#include <QSet>

namespace {

constexpr int nameLength = 20; // of a firm, so that a line stays one line

struct HistoryRow {
    SentDeclaration declaration; ///< but for the name
    int owner; ///< of income tax; of a registration form the firm
};

std::vector<HistoryRow> historyRows(const QString &folder, const SentListChoice &choice)
{
    const EdekStatus wanted = choice.receipts == SentListChoice::There ? EdekStatus::Confirmed : EdekStatus::Sent;
    std::vector<HistoryRow> rows;
    for (const SentRow &row : sentFrom(folder))
        if (DateInRange(row.sent.date(), choice.from, choice.to) && (!choice.onlyVat7 || row.type == int(EdekTyp::Vat7))
            && (choice.receipts == SentListChoice::Any || row.status == wanted))
            rows.push_back({{{}, row.type, row.year, row.month, row.sent, row.arrived, row.refId}, row.owner});
    return rows;
}

QHash<int, QString> namesOf(const QString &sql)
{
    QHash<int, QString> names;
    for (const auto &[id, name, firstName] : rowsOf<int, QString, QString>(sql))
        names[id] = (name + ' ' + firstName).trimmed();
    return names;
}

/// Income tax of owners, and registration forms of firms: those of the firms listed.
void addFromInstallation(const OfficeFirms &firms, const SentListChoice &choice, std::vector<SentDeclaration> &sent)
{
    QSet<int> listed;
    for (const OfficeFirm &firm : firms)
        listed << firm.number;
    QSet<int> owners;
    for (const auto &[owner, firm] : rowsOf<int, int>(R"(SELECT "@IOwner","@IFirma" FROM bin."PRZYCH")"))
        if (listed.contains(firm))
            owners << owner;
    const auto ownerNames = namesOf(R"(SELECT "@I","Nazwisko","Imię" FROM bin."OWNERS")"),
               firmNames = namesOf(R"(SELECT "@I","Nazwa",'' FROM bin."FIRM")");
    for (HistoryRow &row : historyRows(database().installationFolder(), choice)) {
        const bool ofFirm = row.declaration.type >= int(EdekTyp::VatR);
        if (!(ofFirm ? listed : owners).contains(row.owner))
            continue;
        row.declaration.who = (ofFirm ? firmNames : ownerNames).value(row.owner);
        sent.push_back(std::move(row.declaration));
    }
}

int compare(const SentDeclaration &a, const SentDeclaration &b, SentListChoice::Order order)
{
    const auto sign = [](const auto &left, const auto &right) { return left < right ? -1 : right < left ? 1 : 0; };
    const int period = sign(std::pair(a.year, a.month), std::pair(b.year, b.month));
    const int name = comparePolish(a.who, b.who);
    if (order == SentListChoice::BySending)
        return sign(a.sent, b.sent);
    return order == SentListChoice::ByFirm ? (name ? name : period) : (period ? period : name);
}

struct ListColumn {
    Html heading;
    double width; ///< percent
    const char *align;
    std::function<Html(const SentDeclaration &)> text;
};

QList<ListColumn> columnsFor(const SentListChoice &choice)
{
    const ListColumn who{choice.order == SentListChoice::ByFirm && !choice.onlyVat7 ? Html("Firma/Właściciel")
                                                                                    : Html("Firma"),
                         20, "left", [](auto &one) -> Html { return one.who; }};
    const ListColumn type{"Typ", 8, "center", [](auto &one) -> Html { return EdekTypName(one.type); }};
    const ListColumn year{"Rok", 6, "center", [](auto &one) -> Html { return one.year; }};
    const ListColumn month{"Mies.", 6, "center",
                           [](auto &one) -> Html { return one.month ? Html(*one.month + 1) : Html(); }};
    const ListColumn sent{"Data i czas wysłania", 15, "left",
                          [](auto &one) -> Html { return formatDateTime(one.sent); }};
    const ListColumn arrived{"Data i czas wpłynięcia", 15, "left",
                             [](auto &one) -> Html { return formatDateTime(one.arrived); }};
    const ListColumn number{"Nr referencyjny", 0, "left", [](auto &one) -> Html { return one.refId; }};
    switch (choice.order) {
    case SentListChoice::ByFirm:
        return {who, type, year, month, sent, arrived, number};
    case SentListChoice::BySending:
        return {sent, who, type, year, month, arrived, number};
    default:
        return {year, month, who, type, sent, arrived, number};
    }
}

void writeRow(PageText &page, const QList<Html> &cells, const QList<const char *> &aligns, CellBg background)
{
    page.line("<TR>");
    for (int i = 0; i < cells.size(); ++i)
        page.cell({.css = i == cells.size() - 1 ? "stylLTR" : "stylLT",
                   .align = aligns.value(i, "center"),
                   .valign = "top",
                   .bg = background},
                  background == CellBgLight ? headingText(cells[i]) : valueText(cells[i]));
    page.line("</TR>");
}

} // namespace

std::vector<SentDeclaration> sentDeclarations(const OfficeFirms &all, const SentListChoice &choice)
{
    OfficeFirms firms = all;
    if (choice.onlyHighlighted)
        firms.removeIf([](const OfficeFirm &firm) { return !firm.highlighted; });
    std::vector<SentDeclaration> sent;
    Progress progress(10, int(firms.size()) + 1, "Historia e-deklaracji", "Przygotowanie wydruku");
    readFilings(foldersOf(firms));
    for (const OfficeFirm &firm : firms) {
        if (!progress.step("Firma " + firm.name))
            break;
        for (HistoryRow &row : historyRows(firm.folder, choice)) {
            row.declaration.who = firm.name.left(nameLength);
            sent.push_back(std::move(row.declaration));
        }
    }
    progress.step("PIT");
    if (!choice.onlyVat7)
        addFromInstallation(firms, choice, sent);
    std::ranges::stable_sort(sent, [&](auto &a, auto &b) { return compare(a, b, choice.order) < 0; });
    return sent;
}

void printSentDeclarations(const OfficeFirms &firms, const SentListChoice &choice)
{
    const auto sent = sentDeclarations(firms, choice);
    const QList<ListColumn> columns = columnsFor(choice);
    Printout printout(275);
    printout.addDocument();
    const Html title = Html("Historia e-deklaracji ") + (choice.onlyVat7 ? Html("VAT-7 ") : Html()) + "za okres od "
        + formatDate(choice.from) + " do " + formatDate(choice.to);
    LongTable table(printout, "_np", "HISTORIA e-DEKLARACJI", [&](PageText &page) {
        QList<double> widths{5};
        QList<Html> headings{"Lp."};
        for (const ListColumn &column : columns) {
            widths << column.width;
            headings << column.heading;
        }
        addWidths(page, widths);
        page.line("<TR>");
        page.cell({.css = "stylP", .colspan = int(widths.size()), .align = "center", .height = "25"},
                  Html("<B>") + title + "</B>");
        page.line("</TR>");
        writeRow(page, headings, {}, CellBgLight);
    });
    QList<const char *> aligns{"right"};
    for (const ListColumn &column : columns)
        aligns << column.align;
    int number = 0;
    for (const SentDeclaration &one : sent) {
        QList<Html> cells{++number};
        for (const ListColumn &column : columns)
            cells << column.text(one);
        writeRow(table.next(), cells, aligns, FixedBgWhite);
    }
    addThinRow(table.next(), {{"stylT", int(columns.size()) + 1}});
    table.end();
    ShowPrintout(std::move(printout));
}
