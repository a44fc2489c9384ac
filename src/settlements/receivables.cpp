#include "settlements/receivables.h"

#include "core/typedrows.h"
#include "engine/catalogue.h"
#include "engine/typedcolumns.h"
#include "ledger/entryrules.h"
#include "vat/baddebts.h"
#include <QSet>
#include <numeric>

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

namespace {

struct Contractor {
    QString name;
    int place = 0; ///< by name and key
    int placeOfName = 0; ///< others are called the same
};

/// Those of a group, or all.
QHash<int, Contractor> contractorsByKey(const QString &group)
{
    QString condition;
    QVariantList values;
    if (!group.isEmpty()) {
        condition = R"( WHERE "@IGrupa"=?1)";
        values << keyOf(sqlNameOf("GRKONTR"), "Nazwa", group, "Brak podanej grupy.");
    }
    QHash<int, Contractor> contractors;
    Contractor last;
    for (const auto &[key, name] : rowsOf<int, QString>(
             R"(SELECT "@I","Skrot" FROM )" + sqlNameOf("KONTRAH") + condition + R"( ORDER BY "Skrot","@I")", values)) {
        ++last.place;
        if (name != last.name)
            last = {name, last.place, last.place};
        contractors.insert(key, last);
    }
    return contractors;
}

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

struct OpenPayment {
    int key = 0;
    const Contractor *contractor = nullptr;
    OpenInstalment shown; ///< but for its texts
};

std::vector<OpenPayment> readOpen(const ReceivablesOptions &options, const QHash<int, Contractor> &contractors)
{
    using enum ReceivablesOptions::Sides;
    using enum ReceivablesOptions::Which;
    Conditions conditions({options.day});
    if (!options.form.isEmpty())
        conditions.add(R"("p"."@IForma")",
                       keyOf(R"(bin."FORMA")", "Forma", options.form, "Brak podanej formy płatności."));
    if (options.branch != 0)
        conditions.add(R"((SELECT "k"."@IRejestr" FROM firm."KSIEGA" AS "k" WHERE "k"."@I"="p"."@IDoc"))",
                       options.branch);
    if (options.sides != Both)
        conditions.add(R"("p"."Rodzaj")", options.sides == Receivables ? 0 : 1);

    static const Contractor nobody;
    std::vector<OpenPayment> found;
    Statement row(database(), openPayments(conditions.text()));
    row.bindAll(conditions.values());
    while (row.step()) {
        const QDate due = dateAt(row, 4);
        const int daysLate = due.isValid() ? int(due.daysTo(options.day)) : 0;
        const auto contractor = contractors.constFind(int(row.integer(2)));
        if ((options.which == Overdue && daysLate <= 0) || (options.which == NotYetDue && daysLate > 0)
            || (contractor == contractors.cend() && !options.group.isEmpty()))
            continue;
        const bool minus = options.sides == Both && row.integer(5) != 0;
        const Currency toPay = amountAt(row, 6), foreign = amountAt(row, 7);
        found.push_back({.key = int(row.integer(0)),
                         .contractor = contractor == contractors.cend() ? &nobody : &*contractor,
                         .shown = {.entry = int(row.integer(1)),
                                   .issued = dateAt(row, 3),
                                   .due = due,
                                   .daysLate = daysLate,
                                   .amount = minus ? -toPay : toPay,
                                   .foreign = minus ? -foreign : foreign,
                                   .currency = int(row.integer(8))}});
    }
    return found;
}

} // namespace

std::vector<OpenInstalment> openInstalments(const ReceivablesOptions &options, bool withNumbers)
{
    const QHash<int, Contractor> contractors = contractorsByKey(options.group);
    std::vector<OpenPayment> found = readOpen(options, contractors);
    const auto byDueDate = [](const OpenPayment &one) {
        return std::tuple(one.shown.due, one.contractor->placeOfName, one.shown.issued, one.key);
    };
    const auto byContractor = [](const OpenPayment &one) {
        return std::tuple(one.contractor->place, one.shown.due, one.key);
    };
    if (options.order == ReceivablesOptions::ByDueDate)
        std::ranges::sort(found, {}, byDueDate);
    else
        std::ranges::sort(found, {}, byContractor);
    std::vector<OpenInstalment> rows;
    rows.reserve(found.size());
    for (OpenPayment &one : found) {
        one.shown.contractor = one.contractor->name;
        rows.push_back(std::move(one.shown));
    }
    if (withNumbers)
        readNumbers(rows);
    return rows;
}

void readNumbers(std::span<OpenInstalment> rows)
{
    QSet<int> entries;
    for (const OpenInstalment &row : rows)
        entries << row.entry;
    QHash<int, QString> numbers;
    for (const auto &[entry, number] : rowsOf<int, QString>(
             R"(SELECT "@I","Nr dowodu" FROM firm."KSIEGA" WHERE "@I" IN (SELECT value FROM json_each(?1)))",
             {jsonOf(entries)}))
        numbers.insert(entry, number);
    for (OpenInstalment &row : rows)
        row.document = numbers.value(row.entry);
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
