// Report 405 on paper.

#include "base/formats.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "data/typednow.h"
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

void ageingPages(Printout &printout, const ReceivablesOptions &options)
{
    const auto &[first, second, third] = options.ranges;
    const auto range = [](int from, int to) { return QString("%1 - %2 dni").arg(from).arg(to); };
    const QList<ListPages::Column> columns{{"Kontrahent", 230},
                                           {"Przed terminem", 95},
                                           {range(1, first), 95},
                                           {range(first + 1, second), 95},
                                           {range(second + 1, third), 95},
                                           {QString("powyżej %1 dni").arg(third), 95},
                                           {"Razem", 100}};
    const auto debts = std::make_shared<const std::vector<AgedDebts>>(agedDebts(options));
    const auto write = [debts, all = AgedDebts()](ListPages &pages, size_t row) mutable {
        if (row == debts->size())
            return sumRow(pages, "Razem", 1, QList<Currency>(all.amounts.begin(), all.amounts.end()) << all.sum());
        const AgedDebts &one = (*debts)[row];
        QList<ListPages::Entry> entries{text(one.contractor)};
        for (size_t i = 0; i < one.amounts.size(); ++i) {
            entries << amount(one.amounts[i]);
            all.amounts[i] += one.amounts[i];
        }
        pages.row(entries << amount(one.sum()));
    };
    addList(printout, PrintoutKindName(reportKind), columns, headingOf(options), debts->size(), write);
}

/// What stands beside an amount in zł that was agreed in another currency.
QString inCurrency(const OpenInstalment &row)
{
    return isForeignCurrency(row.currency)
        ? formatAmount(row.foreign) + ' ' + dataModule<TdtmWaluty>().CodeOf(row.currency)
        : QString();
}

/// Writes the instalments with the sum of each contractor or due date.
class InstalmentRows {
public:
    explicit InstalmentRows(const ReceivablesOptions &options)
        : m_all(std::make_shared<OpenInstalments>(options)),
          m_byContractor(options.order == ReceivablesOptions::ByContractor)
    {
    }
    size_t count() const { return m_all->count(); }
    void operator()(ListPages &pages, size_t row)
    {
        if (row == count())
            return sumRow(pages, "Razem", 6, {m_sum});
        const OpenInstalment one = at(row);
        const bool isFirst = row == 0 || !sameGroup(at(row - 1), one);
        const bool isLast = row + 1 == count() || !sameGroup(one, at(row + 1));
        const auto late = days(one.daysLate), foreign = Entry{inCurrency(one), Qt::AlignRight};
        if (m_byContractor)
            pages.row({text(isFirst ? one.contractor : QString()), text(one.document), date(one.issued), date(one.due),
                       late, foreign, amount(one.amount)});
        else
            pages.row({date(isFirst ? one.due : QDate()), text(one.document), date(one.issued), text(one.contractor),
                       late, foreign, amount(one.amount)});
        m_sum += one.amount;
        m_group = isFirst ? one.amount : m_group + one.amount;
        if (isLast && !isFirst)
            sumRow(pages, m_byContractor ? one.contractor : "Termin " + formatDate(one.due), 6, {m_group});
    }

private:
    using Entry = ListPages::Entry;

    bool sameGroup(const OpenInstalment &one, const OpenInstalment &other) const
    {
        return m_byContractor ? one.contractor == other.contractor : one.due == other.due;
    }
    /// Some are read together, each with its neighbours.
    const OpenInstalment &at(size_t row)
    {
        constexpr size_t atOnce = 250;
        if (row < m_first || row >= m_first + m_read.size()) {
            m_first = row == 0 ? 0 : row - 1;
            m_read = m_all->rows(m_first, std::min(m_first + atOnce, count()));
        }
        return m_read[row - m_first];
    }

    std::shared_ptr<const OpenInstalments> m_all;
    bool m_byContractor;
    size_t m_first = 0;
    std::vector<OpenInstalment> m_read;
    Currency m_sum, m_group;
};

void instalmentPages(Printout &printout, const ReceivablesOptions &options)
{
    const ListPages::Column contractor{"Kontrahent", 190}, document{"Nr dokumentu", 150}, issued{"Data wyst.", 75},
        due{"Termin", 75}, late{"Dni po term.", 60}, foreign{"W walucie", 100}, zloty{"Kwota", 100};
    const QList<ListPages::Column> columns = options.order == ReceivablesOptions::ByContractor
        ? QList{contractor, document, issued, due, late, foreign, zloty}
        : QList{due, document, issued, contractor, late, foreign, zloty};
    const InstalmentRows rows(options);
    addList(printout, PrintoutKindName(reportKind), columns, headingOf(options), rows.count(), rows);
}

/// Old debts count, and documents that were entered long after their day of issue.
void askAboutTyping()
{
    askAboutTyping(QDate(1900, 1, 1), QDate(9999, 12, 31));
}

} // namespace

Printout receivablesPages(const ReceivablesOptions &options)
{
    askAboutTyping();
    Printout printout = newPrintout();
    if (options.order == ReceivablesOptions::ByDaysLate)
        ageingPages(printout, options);
    else
        instalmentPages(printout, options);
    return printout;
}

Printout badDebtPages(const BadDebtOptions &options)
{
    askAboutTyping();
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
    const Html heading = Html("<DIV align=center>Złe długi za okres od <b>") + formatDate(options.from) + "</b> do <b>"
        + formatDate(options.to) + "</b><BR>" + what + "</DIV>";
    const auto debts = std::make_shared<const std::vector<BadDebt>>(badDebts(options));
    const auto write = [=, withCosts = options.costs, all = Currency(), vat = Currency()](ListPages &pages,
                                                                                          size_t row) mutable {
        if (row == debts->size())
            return sumRow(pages, "Razem", labelColumns, withVat ? QList<Currency>{all, vat} : QList<Currency>{all});
        const BadDebt &debt = (*debts)[row];
        const bool isFirst = row == 0 || (*debts)[row - 1].contractor != debt.contractor;
        QList<ListPages::Entry> entries{text(isFirst ? debt.contractor : QString()),
                                        text(debt.document),
                                        date(debt.issued),
                                        date(debt.due),
                                        date(debt.paid),
                                        days(debt.daysLate)};
        if (withCosts)
            entries << days(debt.daysSinceEntry);
        entries << amount(debt.amount);
        if (withVat)
            entries << amount(debt.vat);
        pages.row(entries);
        all += debt.amount;
        vat += debt.vat;
    };
    addList(printout, PrintoutKindName(reportKind), columns, heading, debts->size(), write);
    return printout;
}
