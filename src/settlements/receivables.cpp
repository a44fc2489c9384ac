#include "settlements/receivables.h"

#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "ledger/entryrules.h"
#include "vat/baddebts.h"
#include <QSet>
#include <numeric>

namespace {

/// Payments repeat their entry's day and contractor. A report that asks for no more leaves the ledger's long rows
/// unread; those of older books may lack them.
QString joinsByCopies()
{
    return R"( FROM firm."PLATNOSC" AS "p" LEFT JOIN )" + sqlNameOf("KONTRAH")
        + R"( AS "c" ON "c"."@I"=coalesce("p"."@IKontrah",
              (SELECT "k"."@IKontrah" FROM firm."KSIEGA" AS "k" WHERE "k"."@I"="p"."@IDoc"))
              WHERE "p"."@IDoc">0 AND coalesce("p"."DataW",
              (SELECT "k"."Data wystawienia" FROM firm."KSIEGA" AS "k" WHERE "k"."@I"="p"."@IDoc"))<=?1)";
}

QString joins()
{
    return R"( FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
               LEFT JOIN )"
        + sqlNameOf("KONTRAH") + R"( AS "c" ON "c"."@I"="k"."@IKontrah" WHERE )";
}

int keyOf(const QString &table, const char *column, const QString &name, const char *missing)
{
    const int key =
        database()
            .value(QString(R"(SELECT min("@I") FROM %1 WHERE upper("%2")=upper(?1))").arg(table, column), {name})
            .toInt();
    if (key == 0)
        throw Error(missing);
    return key;
}

/// The restrictions that both reports share, with their values.
class Conditions {
public:
    explicit Conditions(QVariantList values) : m_values(std::move(values)) { }
    void add(const char *column, int key)
    {
        m_values << key;
        m_text += QString(" AND %1=?%2").arg(column).arg(m_values.size());
    }
    const QString &text() const { return m_text; }
    const QVariantList &values() const { return m_values; }

private:
    QString m_text;
    QVariantList m_values;
};

} // namespace

// --- What is open

static const char *orderOf(ReceivablesOptions::Order order)
{
    return order == ReceivablesOptions::ByDueDate ? R"("p"."Termin","c"."Skrot","k"."Data wystawienia","p"."@I")"
                                                  : R"("c"."Skrot","c"."@I","p"."Termin","p"."@I")";
}

std::vector<OpenInstalment> openInstalments(const ReceivablesOptions &options, bool withDocuments)
{
    using enum ReceivablesOptions::Sides;
    using enum ReceivablesOptions::Which;
    Conditions conditions({options.day});
    if (!options.group.isEmpty())
        conditions.add(R"("c"."@IGrupa")", keyOf(sqlNameOf("GRKONTR"), "Nazwa", options.group, "Brak podanej grupy."));
    if (!options.form.isEmpty())
        conditions.add(R"("p"."@IForma")",
                       keyOf(R"(bin."FORMA")", "Forma", options.form, "Brak podanej formy płatności."));
    if (options.branch != 0)
        conditions.add(R"("k"."@IRejestr")", options.branch);
    if (options.sides != Both)
        conditions.add(R"("p"."Rodzaj")", options.sides == Receivables ? 0 : 1);

    const bool onlySums = !withDocuments && options.branch == 0;
    const QString entry = onlySums ? "NULL,NULL" : R"("k"."Nr dowodu","k"."Data wystawienia")";
    const QString from = onlySums ? joinsByCopies() : joins() + R"("k"."Data wystawienia"<=?1)";
    std::vector<OpenInstalment> rows;
    for (const auto &[contractor, number, issued, due, side, toPay, toPayForeign, currency] :
         rowsOf<QString, QString, QDate, QDate, int, Currency, Currency, int>(
             R"(SELECT "c"."Skrot",)" + entry
                 + R"(,"p"."Termin","p"."Rodzaj","p"."ToPay","p"."ToPayWaluta","p"."@IWalutaToPay")" + from
                 + R"( AND (coalesce("p"."Paid",0)=0 OR "p"."Data">?1))" + conditions.text() + " ORDER BY "
                 + orderOf(options.order),
             conditions.values())) {
        const int daysLate = due.isValid() ? int(due.daysTo(options.day)) : 0;
        if ((options.which == Overdue && daysLate <= 0) || (options.which == NotYetDue && daysLate > 0))
            continue;
        const bool minus = options.sides == Both && side != 0;
        rows.push_back({contractor, number, issued, due, daysLate, minus ? -toPay : toPay,
                        minus ? -toPayForeign : toPayForeign, currency});
    }
    return rows;
}

Currency AgedDebts::sum() const
{
    return std::accumulate(amounts.begin(), amounts.end(), Currency());
}

std::vector<AgedDebts> ageOf(const std::vector<OpenInstalment> &rows, const std::array<int, 3> &ranges)
{
    std::vector<AgedDebts> debts;
    for (const OpenInstalment &row : rows) {
        if (debts.empty() || debts.back().contractor != row.contractor)
            debts.push_back({row.contractor, {}});
        const auto range = std::ranges::lower_bound(ranges, row.daysLate);
        const size_t place = row.daysLate <= 0 ? 0 : size_t(range - ranges.begin()) + 1;
        debts.back().amounts[place] += row.amount;
    }
    return debts;
}

// --- Bad debts

/// Payments that may have passed their days of grace in the period ?2 to ?1, were paid after that, or whose document
/// was corrected then: few of all, and indexes know them.
static QString mayBeBadDebts(bool purchases)
{
    return QString(R"( AND "p"."@I" IN (
        SELECT "@I" FROM firm."PLATNOSC" WHERE "Data">"Termin" AND "Data">=?2 AND "Termin"<=?4
        UNION ALL SELECT "@I" FROM firm."PLATNOSC"
            WHERE (coalesce("Paid",0)=0 OR "Data" IS NULL) AND "Rodzaj"=%1 AND "Termin" BETWEEN ?3 AND ?4
        UNION ALL SELECT "@I" FROM firm."PLATNOSC" WHERE "@IDoc" IN
            (SELECT "@IKsiega" FROM firm."KSIEGVAT" WHERE "Debt"=1 AND "Data Vat" BETWEEN ?2 AND ?1)))")
        .arg(purchases ? 1 : 0);
}

std::vector<BadDebt> badDebts(const BadDebtOptions &options)
{
    const bool purchases = options.purchases || !options.vat;
    QVariantList days{options.to, options.from};
    if (!options.costs) // these have other deadlines
        days << options.from.addDays(-mostDaysOfGrace) << options.to.addDays(-leastDaysOfGrace);
    Conditions conditions(days);
    if (options.branch != 0)
        conditions.add(R"("k"."@IRejestr")", options.branch);
    std::vector<BadDebt> debts;
    QSet<int> documents;
    for (
        const auto &[entry, kind, vatMode, contractor, number, issued, entered, side, toPay, due, paidOn, corrected,
                     correctedBefore] : rowsOf<int, EntryKind, int, QString, QString, QDate, QDate, int, Currency,
                                               QDate, QDate, std::optional<Currency>, QDate>(
            R"(SELECT "k"."@I","k"."Rodzaj","k"."Sposob rozlicz. vat","c"."Skrot","k"."Nr dowodu","k"."Data wystawienia",
                       "k"."Data wpisu","p"."Rodzaj","p"."ToPay","p"."Termin",
                       CASE WHEN coalesce("p"."Paid",0)<>0 THEN "p"."Data" END,
                       (SELECT sum("v"."Vat") FROM firm."KSIEGVAT" AS "v" WHERE "v"."@IKsiega"="k"."@I" AND "v"."Debt"<>0
                        AND "v"."Data Vat" BETWEEN ?2 AND ?1),
                       (SELECT max("v"."Data Vat") FROM firm."KSIEGVAT" AS "v" WHERE "v"."@IKsiega"="k"."@I"
                        AND "v"."Debt"<>0 AND "v"."Data Vat"<?2))"
                + joins() + R"("k"."Data wpisu"<=?1 AND "p"."Termin"<=?1 AND coalesce("k"."Tylko rejestr VAT",0)=0
                                AND (coalesce("p"."Paid",0)=0 OR "p"."Data">="p"."Termin"))"
                + conditions.text() + (options.costs ? QString() : mayBeBadDebts(purchases))
                + R"( ORDER BY "c"."Skrot","c"."@I","p"."Termin","p"."@I")",
            conditions.values())) {
        const Instalment instalment{toPay, due, paidOn, side};
        const PeriodDays period{options.from, options.to}, before{{}, options.from.addDays(-1)};
        const bool wasPaidBefore = paidOn.isValid() && paidOn < options.from;
        const bool isCorrectedLate = purchases && corrected
            && (wasPaidBefore ? correctedBefore < paidOn : wasMissed(instalment, before, period, correctedBefore));
        const bool byVat = options.vat && (purchases ? isCorrectedWhenUnpaid(kind, vatMode) : kind == EntryKind::Sale)
            && (callsForCorrection(instalment, period, purchases ? 1 : 0) || isCorrectedLate);
        const bool byCosts =
            options.costs && isPurchase(kind) && callsForCostCorrection(instalment, issued, entered, period);
        if (!byVat && !byCosts)
            continue;
        BadDebt debt{contractor,
                     number,
                     issued,
                     instalment.due,
                     instalment.paid,
                     int(instalment.due.daysTo(options.to)),
                     int(entered.daysTo(options.to)),
                     instalment.toPay};
        if (byVat && purchases && !documents.contains(entry))
            debt.vat = corrected.value_or(0);
        documents << entry;
        debts.push_back(debt);
    }
    return debts;
}
