// Report 405 on paper.

#include "base/formats.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "print/listpages.h"
#include "settlements/receivables.h"

namespace {

constexpr int reportKind = 405;

Printout newPrintout()
{
    return Printout(reportKind, {.fontSize = 8});
}

ListPages::Entry text(const QString &value)
{
    return {.text = value};
}
ListPages::Entry date(QDate day)
{
    return {.text = formatDate(day)};
}
ListPages::Entry days(int count)
{
    return {.text = count > 0 ? QString::number(count) : QString(), .alignment = Qt::AlignRight};
}
ListPages::Entry amount(Currency value)
{
    return {.text = value.isZero() ? QString() : formatAmount(value), .alignment = Qt::AlignRight};
}

/// The row of a sum: its label spans the columns before it.
void sumRow(ListPages &pages, const QString &label, int columns, const QList<Currency> &sums)
{
    QList<ListPages::Entry> entries{{.text = label,
                                     .alignment = Qt::AlignRight,
                                     .columns = columns,
                                     .fill = CellBgLight,
                                     .style = "font-weight:bold"}};
    for (const Currency sum : sums) {
        entries << amount(sum);
        entries.last().fill = CellBgLight;
        entries.last().style = "font-weight:bold";
    }
    pages.row(entries, true);
}

QString branchName(int branch)
{
    return database().value(R"(SELECT "Rejestr" FROM firm."REJKS" WHERE "@I"=?1)", {branch}).toString();
}

Html chosen(const char *label, const QString &value)
{
    return value.isEmpty() ? Html() : Html::markup(", " + QString(label) + ": <b>") + value + "</b>";
}

Html headingOf(const ReceivablesOptions &options)
{
    static const char *const lower[]{"należności", "zobowiązań", "należności i zobowiązań"};
    static const char *const title[]{"Należności", "Zobowiązania", "Należności i zobowiązania"};
    static const char *const state[]{" przeterminowane", " nieprzeterminowane", ""};
    static const char *const order[]{"wg dni po terminie", "wg terminu płatności", "wg kontrahentów"};
    return Html("<DIV align=center>Zestawienie ") + QString(lower[options.sides]) + " na dzień <b>"
        + formatDate(options.day) + "</b><BR> <B>" + QString(title[options.sides]) + QString(state[options.which]) + " "
        + QString(order[options.order]) + "</B>" + chosen("Grupa kontrahentów", options.group)
        + chosen("Forma płatności", options.form)
        + chosen("Rejestr", options.branch == 0 ? QString() : branchName(options.branch)) + "</DIV>";
}

void ageingPages(Printout &printout, const ReceivablesOptions &options, const std::vector<OpenInstalment> &rows)
{
    const auto &[first, second, third] = options.ranges;
    const auto range = [](int from, int to) { return QString("%1 - %2 dni").arg(from).arg(to); };
    ListPages pages(printout, PrintoutKindName(reportKind),
                    {{"Kontrahent", 230},
                     {"Przed terminem", 95},
                     {range(1, first), 95},
                     {range(first + 1, second), 95},
                     {range(second + 1, third), 95},
                     {QString("powyżej %1 dni").arg(third), 95},
                     {"Razem", 100}},
                    true);
    pages.begin(headingOf(options), {});
    AgedDebts all;
    for (const AgedDebts &debts : ageOf(rows, options.ranges)) {
        QList<ListPages::Entry> entries{text(debts.contractor)};
        for (size_t i = 0; i < debts.amounts.size(); ++i) {
            entries << amount(debts.amounts[i]);
            all.amounts[i] += debts.amounts[i];
        }
        pages.row(entries << amount(debts.sum()));
    }
    sumRow(pages, "Razem", 1, QList<Currency>(all.amounts.begin(), all.amounts.end()) << all.sum());
    pages.end();
}

/// What stands beside an amount in zł that was agreed in another currency.
QString inCurrency(const OpenInstalment &row)
{
    return isForeignCurrency(row.currency)
        ? formatAmount(row.foreign) + ' ' + dataModule<TdtmWaluty>().CodeOf(row.currency)
        : QString();
}

void instalmentPages(Printout &printout, const ReceivablesOptions &options, const std::vector<OpenInstalment> &rows)
{
    const bool byContractor = options.order == ReceivablesOptions::ByContractor;
    const ListPages::Column contractor{"Kontrahent", 190}, document{"Nr dokumentu", 150}, issued{"Data wyst.", 75},
        due{"Termin", 75}, late{"Dni po term.", 60}, foreign{"W walucie", 100}, zloty{"Kwota", 100};
    const QList<ListPages::Column> columns = byContractor
        ? QList{contractor, document, issued, due, late, foreign, zloty}
        : QList{due, document, issued, contractor, late, foreign, zloty};
    ListPages pages(printout, PrintoutKindName(reportKind), columns, true);
    pages.begin(headingOf(options), {});
    Currency all, group;
    for (size_t i = 0; i < rows.size(); ++i) {
        const OpenInstalment &row = rows[i];
        const auto sameGroup = [&](size_t other) {
            return byContractor ? rows[other].contractor == row.contractor : rows[other].due == row.due;
        };
        const bool isFirst = i == 0 || !sameGroup(i - 1), isLast = i + 1 == rows.size() || !sameGroup(i + 1);
        if (byContractor)
            pages.row({text(isFirst ? row.contractor : QString()),
                       text(row.document),
                       date(row.issued),
                       date(row.due),
                       days(row.daysLate),
                       {inCurrency(row), Qt::AlignRight},
                       amount(row.amount)});
        else
            pages.row({date(isFirst ? row.due : QDate()),
                       text(row.document),
                       date(row.issued),
                       text(row.contractor),
                       days(row.daysLate),
                       {inCurrency(row), Qt::AlignRight},
                       amount(row.amount)});
        all += row.amount;
        group = isFirst ? row.amount : group + row.amount;
        if (isLast && !isFirst)
            sumRow(pages, byContractor ? row.contractor : "Termin " + formatDate(row.due), 6, {group});
    }
    sumRow(pages, "Razem", 6, {all});
    pages.end();
}

} // namespace

Printout ReceivablesPages(const ReceivablesOptions &options)
{
    Printout printout = newPrintout();
    const bool isAgeing = options.order == ReceivablesOptions::ByDaysLate;
    const std::vector<OpenInstalment> rows = openInstalments(options, !isAgeing);
    if (isAgeing)
        ageingPages(printout, options, rows);
    else
        instalmentPages(printout, options, rows);
    return printout;
}

Printout BadDebtPages(const BadDebtOptions &options)
{
    Printout printout = newPrintout();
    Html what;
    if (options.vat)
        what = Html::markup(QString("<b>VAT - ") + (options.purchases ? "Zakup" : "Sprzedaż") + "</b>");
    if (options.costs) {
        constexpr int company = 2; // of "RodzajPodatnika"
        const char *tax = DM().CurrentFirmValue("RodzajPodatnika").toInt() == company ? "CIT" : "PIT";
        what += Html::markup((what.isEmpty() ? "<b>" : " oraz <b>") + QString(tax) + "</b>");
    }
    what += chosen("Rejestr", options.branch == 0 ? QString() : branchName(options.branch));
    if (!what.isEmpty())
        what += ", ";
    what += QString(options.costs ? R"("Dni po terminie" oraz "Dni po dacie wpisu" podane na koniec okresu)"
                                  : R"("Dni po terminie" podane na koniec okresu)");

    QList<ListPages::Column> columns{{"Kontrahent", 190}, {"Nr dokumentu", 140}, {"Data wyst.", 75},
                                     {"Termin", 75},      {"Data zapłaty", 75},  {"Dni po terminie", 60}};
    if (options.costs)
        columns.append({"Dni po dacie wpisu", 60});
    const int labelColumns = int(columns.size());
    columns << ListPages::Column{"Kwota", 100};
    const bool withVat = options.vat && options.purchases;
    if (withVat)
        columns << ListPages::Column{"Korekta VAT", 90};
    ListPages pages(printout, PrintoutKindName(reportKind), columns, true);
    pages.begin(Html("<DIV align=center>Złe długi za okres od <b>") + formatDate(options.from) + "</b> do <b>"
                    + formatDate(options.to) + "</b><BR>" + what + "</DIV>",
                {});
    Currency all, vat;
    QString before;
    for (const BadDebt &debt : badDebts(options)) {
        QList<ListPages::Entry> entries{text(debt.contractor == before ? QString() : debt.contractor),
                                        text(debt.document),
                                        date(debt.issued),
                                        date(debt.due),
                                        date(debt.paid),
                                        days(debt.daysLate)};
        if (options.costs)
            entries << days(debt.daysSinceEntry);
        entries << amount(debt.amount);
        if (withVat)
            entries << amount(debt.vat);
        pages.row(entries);
        before = debt.contractor;
        all += debt.amount;
        vat += debt.vat;
    }
    sumRow(pages, "Razem", labelColumns, withVat ? QList<Currency>{all, vat} : QList<Currency>{all});
    pages.end();
    return printout;
}
