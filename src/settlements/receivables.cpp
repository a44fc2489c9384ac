#include "settlements/receivables.h"

#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/typedcolumns.h"
#include "ledger/proposals.h"
#include "settlements/items.h"
#include "vat/baddebts.h"
#include <QSet>
#include <map>
#include <numeric>
#include <ranges>
#include <span>

namespace {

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
struct Conditions {
    QVariantList values;
    QString text{};
    void add(const QString &keys, int key)
    {
        values << key;
        text += QString(" AND ?%2 IN (%1)").arg(keys).arg(values.size());
    }
};

/// Those of a document's positions.
const char branches[] = R"(SELECT "@IRejestr" FROM firm."KSIEGPOZ" WHERE "@IKsiega"="p"."@IDoc")";

} // namespace

// --- What is open

namespace {

/// The contractors of a group, or all, by their names.
class Contractors {
public:
    struct Places { ///< see `OpenInstalments::Item`
        int contractor = 0, name = 0;
    };

    explicit Contractors(const QString &group)
    {
        QString condition;
        QVariantList values;
        if (!group.isEmpty()) {
            condition = R"( WHERE "@IGrupa"=?1)";
            values << keyOf(sqlNameOf("GRKONTR"), "Nazwa", group, "Brak podanej grupy.");
        } else {
            m_places.insert(0, {});
        }
        Places last;
        for (const auto &[key, name] : rowsOf<int, QString>(R"(SELECT "@I","Skrot" FROM )" + sqlNameOf("KONTRAH")
                                                                + condition + R"( ORDER BY "Skrot","@I")",
                                                            values)) {
            ++last.contractor;
            if (name != names.value(last.name))
                last.name = last.contractor;
            m_places.insert(key, last);
            names.insert(last.contractor, name);
        }
    }
    /// Nothing for those of other groups.
    const Places *find(int key) const
    {
        const auto found = m_places.constFind(key);
        return found != m_places.cend() ? &*found : m_places.contains(0) ? &*m_places.constFind(0) : nullptr;
    }
    QHash<int, QString> names; ///< by place

private:
    QHash<int, Places> m_places;
};

/// What was open on the day ?1, in two parts, each of which has an index. Payments repeat their entry's day and
/// contractor; only those of older books may lack them.
QString openPayments(const QString &conditions)
{
    const auto copied = [](const char *copy, const char *original) {
        return QString(R"(coalesce("p"."%1",(SELECT "k"."%2" FROM firm."KSIEGA" AS "k" WHERE "k"."@I"="p"."@IDoc")))")
            .arg(copy, original);
    };
    const QString issued = copied("DataW", "Data wystawienia");
    const QString payments = R"(SELECT "p"."@I","p"."@IDoc",)" + copied("@IKontrah", "@IKontrah") + ',' + issued
        + R"(,"p"."Termin","p"."Rodzaj","p"."ToPay","p"."ToPayWaluta","p"."@IWalutaToPay"
            FROM firm."PLATNOSC" AS "p" WHERE coalesce("p"."@IDoc",0)>0 AND )"
        + issued + "<=?1" + conditions;
    return payments + R"( AND coalesce("p"."Paid",0)=0 UNION ALL )" + payments
        + R"( AND coalesce("p"."Paid",0)<>0 AND "p"."Data">?1)";
}

/// Credit notes stand among the sales that they lower.
QString sideOfDocument()
{
    return QString(R"(coalesce((SELECT CASE WHEN "k"."Rodzaj" IN %1 THEN 0 WHEN "k"."Rodzaj" IN %2 THEN 1 END
                                FROM firm."KSIEGA" AS "k" WHERE "k"."@I"="p"."@IDoc"),"p"."Rodzaj"))")
        .arg(saleKinds.sql(), purchaseKinds.sql());
}

/// What was paid by the day ?1 and not asked for.
const QString isCredit = R"("p"."Data"<=?1 AND "p"."Paid"<>0 AND (coalesce("p"."@IDoc",0)=0
    OR ("p"."PaidWaluta">"p"."ToPayWaluta" AND coalesce("p"."@IKP",0)=0 AND coalesce("p"."@IKomp",0)=0)))";

/// Payments without a document lower what is open of their contractors, `owing`: others are fees, wages, takings.
template <class Take>
void readCredits(const ReceivablesOptions &options, const Conditions &conditions, const Contractors &contractors,
                 const QSet<int> &owing, Take take)
{
    for (const SettlementItem &item : readSettlements(isCredit + conditions.text, conditions.values)) {
        const DualAmount balance = item.balance(options.day);
        const bool minus = options.sides == ReceivablesOptions::Liabilities;
        const Contractors::Places *who = contractors.find(item.contractor);
        if (!who || balance.foreign.isZero() || options.which == ReceivablesOptions::NotYetDue
            || (item.isFree() && (who->contractor == 0 || !owing.contains(who->contractor))))
            continue;
        take(OpenInstalments::Item{.key = item.id,
                                   .entry = item.document,
                                   .currency = item.currency,
                                   .contractor = who->contractor,
                                   .name = who->name,
                                   .issued = item.paidOn,
                                   .due = item.paidOn,
                                   .daysLate = int(item.paidOn.daysTo(options.day)),
                                   .amount = minus ? -balance.pln : balance.pln,
                                   .foreign = minus ? -balance.foreign : balance.foreign});
    }
}

template <class Take> void readOpen(const ReceivablesOptions &options, const Contractors &contractors, Take take)
{
    using enum ReceivablesOptions::Sides;
    using enum ReceivablesOptions::Which;
    Conditions conditions{{options.day}};
    if (!options.form.isEmpty())
        conditions.add(R"("p"."@IForma")",
                       keyOf(R"(bin."FORMA")", "Forma", options.form, "Brak podanej formy płatności."));
    if (options.branch != 0)
        conditions.add(branches, options.branch);
    if (options.sides != Both)
        conditions.add(sideOfDocument(), options.sides == Receivables ? 0 : 1);
    const int side = options.sides == Liabilities ? 1 : 0; // the other one counts minus

    const QList<int> unstored =
        listOf<int>("SELECT id FROM firm.lidvar_halftyped WHERE master='KSIEGA' AND before IS NULL");
    QSet<int> owing;
    Statement row(database(), openPayments(conditions.text));
    row.bindAll(conditions.values);
    while (row.step()) {
        const QDate due = dateAt(row, 4);
        const int daysLate = due.isValid() ? int(due.daysTo(options.day)) : 0;
        const Contractors::Places *who = contractors.find(int(row.integer(2)));
        if (!who || (options.which == Overdue && daysLate <= 0) || (options.which == NotYetDue && daysLate > 0)
            || unstored.contains(row.integer(1))) // instalments are stored before their new entry
            continue;
        owing << who->contractor;
        const bool minus = row.integer(5) != side;
        const Currency amount = amountAt(row, 6), foreign = amountAt(row, 7);
        take(OpenInstalments::Item{.key = int(row.integer(0)),
                                   .entry = int(row.integer(1)),
                                   .currency = int(row.integer(8)),
                                   .contractor = who->contractor,
                                   .name = who->name,
                                   .issued = dateAt(row, 3),
                                   .due = due,
                                   .daysLate = daysLate,
                                   .amount = minus ? -amount : amount,
                                   .foreign = minus ? -foreign : foreign});
    }
    readCredits(options, conditions, contractors, owing, take);
}

} // namespace

OpenInstalments::OpenInstalments(const ReceivablesOptions &options)
{
    const Contractors contractors(options.group);
    m_names = contractors.names;
    readOpen(options, contractors, [this](const Item &item) { m_items.push_back(item); });
    if (options.order == ReceivablesOptions::ByDueDate)
        std::ranges::sort(m_items, {},
                          [](const Item &one) { return std::tuple(one.due, one.name, one.issued, one.key); });
    else
        std::ranges::sort(m_items, {}, [](const Item &one) { return std::tuple(one.contractor, one.due, one.key); });
}

std::vector<OpenInstalment> OpenInstalments::rows(size_t first, size_t behind) const
{
    const std::span items = std::span(m_items).subspan(first, behind - first);
    QSet<int> entries, payments;
    for (const Item &item : items)
        item.entry == 0 ? payments << item.key : entries << item.entry;
    QHash<int, QString> numbers;
    for (const auto &[entry, number] : rowsOf<int, QString>(
             R"(SELECT "@I","Nr dowodu" FROM firm."KSIEGA" WHERE "@I" IN (SELECT value FROM json_each(?1)))",
             {jsonOf(entries)}))
        numbers.insert(entry, number);
    for (const auto &[payment, text] : rowsOf<int, QString>(
             R"(SELECT "@I",coalesce("Nr_faktury","KP") FROM firm."PLATNOSC"
                WHERE "@I" IN (SELECT value FROM json_each(?1)))",
             {jsonOf(payments)}))
        numbers.insert(-payment, text.isEmpty() ? "bez dokumentu" : text);
    std::vector<OpenInstalment> rows;
    for (const Item &item : items)
        rows.push_back({m_names.value(item.contractor), numbers.value(item.entry == 0 ? -item.key : item.entry),
                        item.issued, item.due, item.daysLate, item.amount, item.foreign, item.currency});
    return rows;
}

void AgedDebts::add(int daysLate, Currency amount, const std::array<int, 3> &ranges)
{
    const auto range = std::ranges::lower_bound(ranges, daysLate);
    amounts[daysLate <= 0 ? 0 : size_t(range - ranges.begin()) + 1] += amount;
}

Currency AgedDebts::sum() const
{
    return std::accumulate(amounts.begin(), amounts.end(), Currency());
}

std::vector<AgedDebts> agedDebts(const ReceivablesOptions &options)
{
    const Contractors contractors(options.group);
    std::map<int, AgedDebts> byName;
    readOpen(options, contractors, [&](const OpenInstalments::Item &item) {
        byName[item.name].add(item.daysLate, item.amount, options.ranges);
    });
    std::vector<AgedDebts> debts;
    for (auto &[place, one] : byName) {
        one.contractor = contractors.names.value(place);
        debts.push_back(std::move(one));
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
    Conditions conditions{days};
    if (options.branch != 0)
        conditions.add(branches, options.branch);
    std::vector<BadDebt> debts;
    QSet<int> documents;
    for (
        const auto &[entry, kind, mode, contractor, number, issued, entered, side, toPay, due, paidOn, corrected,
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
                + conditions.text + (options.costs ? QString() : mayBeBadDebts(purchases))
                + R"( ORDER BY "c"."Skrot","c"."@I","p"."Termin","p"."@I")",
            conditions.values)) {
        const Instalment instalment{toPay, due, paidOn, side};
        const PeriodDays period{options.from, options.to}, before{{}, options.from.addDays(-1)};
        const bool wasPaidBefore = paidOn.isValid() && paidOn < options.from;
        const bool isCorrectedLate = purchases && corrected
            && (wasPaidBefore ? correctedBefore < paidOn : wasMissed(instalment, before, period, correctedBefore));
        const bool isDeclared =
            purchases ? isCorrectedWhenUnpaid(kind, mode) : kind == EntryKind::Sale && !isWhenPaid(vatMode(mode));
        const bool byVat =
            options.vat && isDeclared && (callsForCorrection(instalment, period, purchases ? 1 : 0) || isCorrectedLate);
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
