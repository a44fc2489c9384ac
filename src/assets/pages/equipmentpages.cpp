/*
 * Writes the register of equipment as an HTML table on a landscape printout. One array of columns
 * drives the heading, the cells of each item and the closing summary, so a change to it reaches
 * all three. Items outside the year are skipped before they are printed or counted; the sum and
 * the number of disposals gathered on the way then fill the summary under their own columns.
 */
#include "assets/pages/assetpages.h"
#include "base/polish.h"
#include "core/qztable.h"
#include "core/session.h"
#include "data/dm.h"
#include "print/page.h"

namespace {

constexpr StyleRule rules[] = {
    {".styln", "text-align center; margin-bottom 7px; margin-top 10px"},
    {".Naglowek", "margin-left 2px; margin-right 2px; font-size xx-small"},
    {".Wartosc", "margin-left 2px; margin-right 2px; font-size xx-small"},
};

struct RegisterColumn {
    const char *caption;
    int width; ///< percent; 0: the rest
    const char *field;
    const char *align;
};
// The summary puts its label across the first three columns, so a column that is to show a total
// must come after them. The column of width 0 gets the style "stylLTR" where the others get
// "stylLT", and it is given no width in the heading.
constexpr RegisterColumn columns[] = {
    {"Lp", 2, "", "right"},
    {"Data przyjęcia", 6, "Data przyjecia", "center"},
    {"Nr ewidencyjny", 10, "Nr ewidencyjny", "left"},
    {"Nazwa", 24, "Nazwa", "left"},
    {"Data zakupu", 6, "Data zakupu", "center"},
    {"Nr dowodu", 8, "Nr dowodu zakupu", "left"},
    {"Wartość", 7, "Wartosc przyjecia", "right"},
    {"Poz. w księdze", 5, "Pozycja zakupu", "right"},
    {"Data likwidacji", 6, "Data likwidacji", "center"},
    {"Przyczyna likwidacji", 18, "Przyczyny", "left"},
    {"Uwagi", 0, "Uwagi", "left"},
};

/// Only the ledger numbers its entries.
QList<RegisterColumn> shownColumns()
{
    QList<RegisterColumn> shown(std::begin(columns), std::end(columns));
    // The field is compared as a QString because two plain char pointers would compare addresses,
    // not text.
    if (DM().CurrentFirmValue("Ksiegowosc").toInt() != 0)
        shown.removeIf([](const RegisterColumn &column) { return column.field == QString("Pozycja zakupu"); });
    return shown;
}

Html valueOf(const QzTable &item, const RegisterColumn &column)
{
    // An empty field name marks the ordinal column, which has nothing to look up in the table.
    if (!*column.field)
        return item.recNo();
    const Field &field = item[column.field];
    // The type of the field decides the format, so a further column of amounts needs no case of
    // its own.
    if (field.type() == FieldType::Currency)
        return amountHtml(field.asCurrency());
    return NbspIfEmpty(Html::lines(field.asString()));
}

bool belongsTo(int year, const QzTable &item)
{
    const QDate accepted = item["Data przyjecia"].asDate(), disposed = item["Data likwidacji"].asDate();
    // A missing date never excludes an item. For 2024, one disposed of in 2023 or accepted in 2025
    // is left out, while one disposed of in 2024 or later, or without both dates, stays.
    return !(accepted.isValid() && accepted.year() > year) && !(disposed.isValid() && disposed.year() < year);
}

} // namespace

Printout equipmentRegisterPages(const QzTable &equipment, const QString &group)
{
    const int year = firstWorkingDay().year();
    const QList<RegisterColumn> shown = shownColumns();
    Printout printout(200, {.landscape = true});
    Page page(printout, "_kz");
    page.head("Ewidencja wyposażenia");
    writeStyles(page, rules, borderRules, page.colours().colour(CellBgDark), false);
    page.body();
    page.line(Html("<DIV class=\"styln\">EWIDENCJA WYPOSAŻENIA za rok <B>") + year + "</B></DIV>");
    if (!group.isEmpty())
        page.line(Html("<P ALIGN=\"CENTER\" style=\"text-align:center\"> Grupa: <B>") + PolishUpperCase(group)
                  + "</B></P>");

    // Heading and items share this, which keeps their cells in the same order and number. Widths
    // are set in the heading alone.
    const auto row = [&](const std::function<Html(const RegisterColumn &)> &value, bool head) {
        page.line("<TR>");
        for (const RegisterColumn &column : shown)
            page.cell({.css = column.width == 0 ? "stylLTR" : "stylLT",
                       .align = head ? "center" : column.align,
                       .valign = head ? "middle" : "top",
                       .width = head && column.width > 0 ? QString("%1%").arg(column.width) : QString(),
                       .bg = head ? CellBgLight : CellBgWhite},
                      div(head ? "Naglowek" : "Wartosc", value(column)));
        page.line("</TR>");
    };
    page.line("<TABLE CELLSPACING=0 CELLPADDING=0 WIDTH=\"100%\">");
    page.line("<THEAD>"); // on every sheet
    row([](const RegisterColumn &column) { return Html(QString(column.caption)); }, true);
    page.line("</THEAD>");

    Currency sum;
    int disposals = 0;
    for (int place = 0; place < equipment.recordCount(); ++place) {
        const RowPeek peek(equipment, place);
        // The test reads the item through the peek, so it has to come after it. Skipping here also
        // keeps the item out of both totals below.
        if (!belongsTo(year, equipment))
            continue;
        row([&](const RegisterColumn &column) { return valueOf(equipment, column); }, false);
        sum += equipment["Wartosc przyjecia"].asCurrency();
        // Counts each printed item that has a disposal date, also one later than the year.
        disposals += equipment["Data likwidacji"].isNull() ? 0 : 1;
    }

    // Used twice, above and below the summary. Its span follows the columns shown, so the line
    // still fits when the ledger's column is left out.
    const Cell line{.css = "stylT", .colspan = int(shown.size()), .height = "5"};
    page.line("<TR>");
    page.cell(line, {});
    page.line("</TR><TR>");
    page.cell({.css = "stylLT", .colspan = 3, .align = "center", .valign = "top", .bg = CellBgWhite},
              div("Naglowek", "Posumowanie:"));
    // Starts after the three columns that the label covers; 3 here and the colspan above must stay
    // equal.
    for (const RegisterColumn &column : shown.mid(3)) {
        const QString field = column.field;
        // The sum is handed over even when it is zero, whereas the number of disposals appears
        // only above zero; the remaining cells get a hard space.
        const Html value = field == "Wartosc przyjecia"   ? CurrencyOrText("&nbsp;", true, sum)
            : field == "Data likwidacji" && disposals > 0 ? Html(disposals)
                                                          : Html("&nbsp;");
        page.cell({.css = column.width == 0 ? "stylLTR" : "stylLT",
                   .align = column.align,
                   .valign = "top",
                   .bg = CellBgWhite},
                  div("Wartosc", value));
    }
    page.line("</TR><TR>");
    page.cell(line, {});
    page.line("</TR>");
    page.line("</TABLE>");
    page.save();
    return printout;
}
