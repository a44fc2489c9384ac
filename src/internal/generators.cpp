#include "internal/generators_p.h"

#include "base/formats.h"
#include "contractors/bookedpayments.h"
#include "contractors/kdm.h"
#include "core/detailrows.h"
#include "core/requiredvalues.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "ledger/dtmksiega.h"
#include <QRegularExpression>

namespace generators {

StoredInternalDocument make(const QString &event, const std::function<InternalDocument()> &reckon,
                            const std::function<void(const StoredInternalDocument &)> &link)
{
    reckon();
    const int id = EventNamed(event);
    Transaction together(database(), database().firmFolder());
    InternalDocument document = reckon();
    document.event = id;
    const auto stored = StoreInternalDocument(document, link);
    Transaction::afterCommit(database(), [] { dataModule<TdtmKsiega>().numbers.ShowWritten(); });
    together.commit();
    return stored;
}

InternalDocument documentOf(InternalKind kind, const DocumentPeriod &period, const Summary &summary)
{
    return {.kind = kind,
            .date = period.date,
            .description = forPeriod(period.from, period.to),
            .content = summary.content,
            .from = period.from,
            .to = period.to,
            .positions = summary.positions};
}

void refuseSecond(const QStringList &earlier, const QString &one, const QString &several)
{
    if (!earlier.isEmpty())
        throw Error("W wybranym okresie wystawiono już " + (earlier.size() == 1 ? one : several) + ":\r- "
                    + earlier.join("\r- "));
}

QStringList documentsOverlapping(InternalKind kind, const DocumentPeriod &period, const QString &dated)
{
    QStringList found;
    for (const auto &[number, date, from, to] : rowsOf<QString, QDate, QDate, QDate>(
             R"(SELECT "Nr dowodu","Data","DataOd","DataDo" FROM firm."DOWWEW"
                WHERE "Rodzaj"=?1 AND "DataOd"<=?3 AND "DataDo">=?2 ORDER BY "DataOd","@I")",
             {int(kind), period.from, period.to}))
        found << "nr " + number + ' ' + dated + formatDate(date) + ' ' + forPeriod(from, to);
    return found;
}

QString contractors()
{
    return dataModule<TKDM>().KontrT.SqlName();
}

} // namespace generators

using namespace generators;

namespace {

QString named(const QString &number, QDate date, const QString &description)
{
    return ("nr " + number + " z dnia " + formatDate(date) + ' ' + description).trimmed();
}

/// Documents that rows of the period name: "SELECT … WHERE … BETWEEN ?1 AND ?2".
QStringList documentsNamed(const QString &names, const DocumentPeriod &period)
{
    QStringList found;
    for (const auto &[number, date, description] :
         rowsOf<QString, QDate, QString>(R"(SELECT "Nr dowodu","Data","Zdarzenie2" FROM firm."DOWWEW" WHERE "@I" IN ()"
                                             + names + R"() ORDER BY "Data","@I")",
                                         {period.from, period.to}))
        found << named(number, date, description);
    return found;
}

} // namespace

// --- Sales that are only in the VAT register

static std::vector<SummaryLine> summedSales(const QString &which, const QVariantList &values)
{
    std::vector<SummaryLine> sales;
    for (const auto &[kind, buyerIsTaxpayer, number, date, untaxed, net, buyer] :
         rowsOf<EntryKind, bool, QString, QDate, Currency, Currency, QString>(
             R"(SELECT "k"."Rodzaj","k"."NabywcaPodatnikiem","k"."Nr dowodu","k"."Data wpisu","k"."SprzedazNettoNp",
                       "k"."Sprzedaz Netto","c"."Skrot" FROM firm."KSIEGA" AS "k"
                LEFT JOIN )"
                 + contractors() + R"( AS "c" ON "c"."@I"="k"."@IKontrah"
                WHERE "k"."Sprzedaz_okresowa"=1 AND "k"."Tylko rejestr VAT"=1 AND )"
                 + which + R"( ORDER BY "k"."Data wpisu","k"."Nr dowodu","k"."@I")",
             values)) {
        const bool withUntaxed = kind == EntryKind::ServiceExport || (isSale(kind) && buyerIsTaxpayer);
        sales.push_back({number, date, buyer, withUntaxed ? net + untaxed : net});
    }
    return sales;
}

StoredInternalDocument MakeSalesSummary(const DocumentPeriod &period)
{
    const auto reckon = [&] {
        const auto sales = summedSales(R"(coalesce("k"."@IDowod",0)=0 AND "k"."Data wpisu" BETWEEN ?1 AND ?2)",
                                       {period.from, period.to}); // also those that were typed after a first summary
        if (sales.empty()) {
            refuseSecond(documentsNamed(R"(SELECT "@IDowod" FROM firm."KSIEGA" WHERE "Sprzedaz_okresowa"=1
                                           AND "Data wpisu" BETWEEN ?1 AND ?2)",
                                        period),
                         "dowód wewnętrzny z zestawieniem sprzedaży", "dowody wewnętrzne z zestawieniem sprzedaży");
            throw Error("W wybranym okresie nie ma wpisów z zaznaczonym polem ZEST.SPRZEDAŻY");
        }
        const Summary summary = salesSummary(sales);
        if (summary.positions[0].amount.isZero())
            throw Error("W wybranym okresie są wpisy z zaznaczonym polem ZEST.SPRZEDAŻY, ale ich łączna kwota jest "
                        "zerowa.");
        return documentOf(InternalKind::SalesSummary, period, summary);
    };
    return make("Zestawienie sprzedaży", reckon, [&](const StoredInternalDocument &document) {
        database().exec(R"(UPDATE firm."KSIEGA" SET "@IDowod"=?1 WHERE "Sprzedaz_okresowa"=1 AND "Tylko rejestr VAT"=1
                           AND coalesce("@IDowod",0)=0 AND "Data wpisu" BETWEEN ?2 AND ?3)",
                        {document.id, period.from, period.to});
    });
}

// --- Purchases from farmers

namespace {

/// A row of the VAT register whose VAT becomes a cost.
struct FarmRow {
    int entry, vatRow;
    bool isUnsettled; ///< it has no date yet, and gets that of `line`
    SummaryLine line;
};

/// Until when unpaid invoices count, by the setting: the VAT is a cost from the day after they were due. Else only what
/// was paid is.
QVariant dueBefore(const DocumentPeriod &period)
{
    const bool byDueDate = ProgIniReadInteger(u"OgólneCfg", u"KiedyVatRRkoszty") == 0;
    return byDueDate ? QVariant(period.to) : QVariant();
}

const QString farmRows = R"( FROM firm."KSIEGA" AS "k" JOIN firm."KSIEGVAT" AS "v" ON "v"."@IKsiega"="k"."@I"
    LEFT JOIN %1 AS "c" ON "c"."@I"="k"."@IKontrah"
    WHERE "k"."Sposob rozlicz. vat"=12
    AND ("v"."Data Vat" BETWEEN ?1 AND ?2 OR ("v"."Data Vat" IS NULL AND "k"."Termin"<?3)))";

std::vector<FarmRow> farmPurchases(const DocumentPeriod &period)
{
    std::vector<FarmRow> rows;
    for (const auto &[entry, vatRow, number, due, settled, vat, seller] :
         rowsOf<int, int, QString, QDate, QDate, Currency, QString>(
             R"(SELECT "k"."@I","v"."@I","k"."Nr dowodu","k"."Termin","v"."Data Vat","v"."Vat","c"."Skrot")"
                 + farmRows.arg(contractors())
                 + R"( AND "v"."Cel"=0 ORDER BY "k"."Nr dowodu","k"."@I","v"."Data Vat","v"."@I")",
             {period.from, period.to, dueBefore(period)})) {
        const bool unsettled = !settled.isValid();
        rows.push_back({entry, vatRow, unsettled, {number, unsettled ? due.addDays(1) : settled, seller, vat}});
    }
    return rows;
}

void refuseNoFarmPurchases(const DocumentPeriod &period)
{
    const bool others = !database()
                             .value(R"(SELECT "k"."@I")" + farmRows.arg(contractors()) + " LIMIT 1",
                                    {period.from, period.to, dueBefore(period)})
                             .isNull();
    const QString entries = "ze sposobem księgowania vat \"" + QString(vatMode(farmerInvoiceMode).name) + '"';
    throw Error(
        others ? "W wybranym okresie wszystkie wpisy " + entries + " zostały już zapisane na dowodach wewnętrznych."
               : "Brak wpisów " + entries + ", które należałoby ująć na dowodzie wewnętrznym za wybrany okres.");
}

/// The entry says in which period its VAT is settled now.
void settleVat(const FarmRow &row)
{
    UpdateRow("KSIEGVAT", row.vatRow, {{"Data Vat", row.line.date}});
    QList<QDate> dates;
    QDate entered;
    for (const auto &[date, ofEntry] : rowsOf<QDate, QDate>(
             R"(SELECT "v"."Data Vat","k"."Data wpisu" FROM firm."KSIEGVAT" AS "v" JOIN firm."KSIEGA" AS "k"
                ON "k"."@I"="v"."@IKsiega" WHERE "k"."@I"=?1 ORDER BY "v"."@I")",
             {row.entry})) {
        dates << date;
        entered = ofEntry;
    }
    const VatPeriodText period = vatPeriodText(dates, entered);
    UpdateRow("KSIEGA", row.entry,
              {{"Termin rozlicz. vat", row.line.date}, {"Okres Vat", period.text}, {"@InnaDataVat", period.otherDate}});
}

} // namespace

StoredInternalDocument MakeFarmPurchases(const DocumentPeriod &period)
{
    std::vector<FarmRow> rows;
    const auto reckon = [&] {
        refuseSecond(documentsOverlapping(InternalKind::FarmPurchases, period), "dowód wewnętrzny z kosztami Vat RR",
                     "dowody wewnętrzne z kosztami Vat RR");
        rows = farmPurchases(period);
        if (rows.empty())
            refuseNoFarmPurchases(period);
        Reckoning reckoning(rows.size(), "VAT RR w koszty", "Tworzenie dowodu wewnętrznego");
        std::vector<SummaryLine> lines;
        for (const FarmRow &row : rows) {
            reckoning.step(row.line.number);
            lines.push_back(row.line);
        }
        const Summary summary = farmPurchasesSummary(lines);
        RefuseWithout("POZYCJI dowodu wewnętrznego", {{"Kwota", !summary.positions[0].amount.isZero()}});
        InternalDocument document = documentOf(InternalKind::FarmPurchases, period, summary);
        document.from = period.from;
        document.to = period.to;
        return document;
    };
    return make("Vat RR w koszty", reckon, [&](const StoredInternalDocument &document) {
        for (const FarmRow &row : rows) {
            if (row.isUnsettled)
                settleVat(row);
            UpdateRow("KSIEGA", row.entry, {{"@IDW_VatRR", document.id}});
        }
    });
}

Currency missingFarmVat(QDate from, QDate to)
{
    Currency missing;
    for (const FarmRow &row : farmPurchases({to, from, to}))
        if (!hasRows(R"(firm."KSIEGPOZ" WHERE "@IKsiega"=?1 AND "Cel"=0 AND "Vat"<>0)", {row.entry})) // a cost already
            missing += row.line.amount;
    const auto [booked] = *rowOf<Currency>(
        R"(SELECT sum("Kwota") FROM firm."DOWWEW" WHERE "Rodzaj"=?1 AND "DataOd">=?2 AND "DataDo"<=?3)",
        {int(InternalKind::FarmPurchases), from, to});
    return std::max(Currency(), missing + booked); // costs are below 0
}

// --- What is left of entries that are gone

Currency surplusOf(int document)
{
    const auto made = rowOf<InternalKind, Currency, QDate, QDate>(
        R"(SELECT "Rodzaj","Kwota","DataOd","DataDo" FROM firm."DOWWEW" WHERE "@I"=?1)", {document});
    if (!made)
        return {};
    const auto &[kind, amount, from, to] = *made;
    if (kind == InternalKind::SalesSummary)
        return amount - salesSummary(summedSales(R"("k"."@IDowod"=?1)", {document})).positions.front().amount;
    if (kind == InternalKind::FarmPurchases && from.isValid())
        return -amount
            - std::get<0>(*rowOf<Currency>(
                R"(SELECT sum("v"."Vat") FROM firm."KSIEGVAT" AS "v" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="v"."@IKsiega"
                   WHERE "k"."Sposob rozlicz. vat"=12 AND "v"."Cel"=0 AND "v"."Data Vat" BETWEEN ?1 AND ?2)",
                {from, to}));
    return {};
}

QStringList surplusDocuments(InternalKind kind, QDate from, QDate to)
{
    QStringList found;
    for (const auto &[id, number, date] : rowsOf<int, QString, QDate>(
             R"(SELECT "@I","Nr dowodu","Data" FROM firm."DOWWEW"
                WHERE "Rodzaj"=?1 AND "DataOd"<=?3 AND "DataDo">=?2 ORDER BY "Data","@I")",
             {int(kind), from, to}))
        if (const Currency surplus = surplusOf(id); surplus > 0)
            found << "nr " + number + " z dnia " + formatDate(date) + ": " + formatMoney(surplus);
    return found;
}

// --- Exchange differences

static std::vector<PaidInCurrency> paidInCurrency(const DocumentPeriod &period)
{
    std::vector<PaidInCurrency> payments;
    auto &currencies = dataModule<TdtmWaluty>();
    for (const auto &[kind, side, paid, entered, lp, number, contractor, currency, asked, rate, askedPln, ratePaid,
                      paidPln, difference, untaxed, ofAssets] :
         rowsOf<EntryKind, int, QDate, QDate, int, QString, QString, int, Currency, Currency, Currency, Currency,
                Currency, Currency, Currency, Currency>(
             R"(SELECT "k"."Rodzaj","p"."Rodzaj","p"."Data","k"."Data wpisu","k"."Lp",
                       "k"."Nr dowodu","c"."Skrot",
                       "p"."@IWalutaToPay","p"."ToPayWaluta",coalesce("f"."Kurs","k"."Kurs"),
                       CASE WHEN "f"."@I" IS NULL THEN "p"."ToPay" ELSE "p"."Paid"-)"
                 + WholeDifference + R"( END,"p"."Kurs","p"."Paid",)" + WholeDifference + ',' + UntaxedDifference + ','
                 + AssetDifference + R"(
                FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                LEFT JOIN firm."KSIEGA" AS "f" ON "f"."@I"="k"."@IZalKoncowa" AND coalesce("k"."Przychod",0)=0
                  AND coalesce("k"."Rozchod",0)=0
                LEFT JOIN )"
                 + contractors() + R"( AS "c" ON "c"."@I"="k"."@IKontrah"
                WHERE )"
                 + DifferenceDay + R"( BETWEEN ?1 AND ?2 AND "p"."@IWalutaToPay"<>?3
                AND coalesce("p"."Paid",0)<>0 AND coalesce("p"."@IRozniceKursDW",0)=0 ORDER BY "p"."Data","k"."Lp","p"."@I")",
             {period.from, period.to, DM().ZlotyId()}))
        if (isSale(kind) || isPurchase(kind))
            payments.push_back({isSale(kind), side, paid, entered, lp, number, contractor, currencies.CodeOf(currency),
                                asked, rate, askedPln, ratePaid, paidPln, difference,
                                difference - (side == 1 ? -untaxed : untaxed), side == 1 ? -ofAssets : ofAssets});
    return payments;
}

/// Earlier documents tell their period only in their description.
static void storeDescribedPeriods()
{
    static const QRegularExpression described("^za okres od (\\S+) do (\\S+)$");
    for (const auto &[id, description] : rowsOf<int, QString>(R"(SELECT "@I","Zdarzenie2" FROM firm."DOWWEW"
                                                                 WHERE "Rodzaj"=4 AND "DataOd" IS NULL)"))
        if (const auto period = described.match(description); period.hasMatch()) {
            const auto day = [&](int which) { return QDate::fromString(period.captured(which), formats().date); };
            UpdateRow("DOWWEW", id, {{"DataOd", day(1)}, {"DataDo", day(2)}});
        }
}

/// Their user changes the value: he knows whether it has the difference already.
static void tellOfAssets(int document)
{
    QStringList told;
    for (const auto &[number, difference] :
         rowsOf<QString, Currency>(R"(SELECT "k"."Nr dowodu",sum()" + AssetDifference + R"() FROM firm."PLATNOSC" AS "p"
                JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc" WHERE "p"."@IRozniceKursDW"=?1
                GROUP BY "k"."@I","k"."Nr dowodu" ORDER BY "k"."@I")",
                                   {document}))
        if (!difference.isZero())
            told << "faktura nr " + number + ": " + (difference < 0 ? "zwiększ o " : "zmniejsz o ")
                    + formatMoney(difference.abs());
    if (!told.isEmpty())
        WarningMsg("Różnice kursowe od środków trwałych, które zapłacono przed przyjęciem do używania, zmieniają ich "
                   "wartość początkową i nie ma ich w tym dowodzie. Popraw wartość w operacji przyjęcia, a po odpisach "
                   "korektą, jeżeli jeszcze ich nie obejmuje:\r- "
                   + told.join("\r- "));
}

StoredInternalDocument MakeExchangeDifferences(const DocumentPeriod &period)
{
    storeDescribedPeriods();
    std::vector<MoneyOut> money;
    const auto reckon = [&] {
        refuseSecond(documentsNamed(R"(SELECT "p"."@IRozniceKursDW" FROM firm."PLATNOSC" AS "p"
                                       JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                                       JOIN firm."DOWWEW" AS "d" ON "d"."@I"="p"."@IRozniceKursDW"
                                       WHERE )"
                                        + DifferenceDay + R"( BETWEEN ?1 AND ?2
                                       AND coalesce("p"."Paid",0)<>0 AND coalesce("d"."DataOd",?1)<=?2 AND coalesce("d"."DataDo",?2)>=?1)",
                                    period),
                     "dowód wewnętrzny z różnicami kursowymi", "dowody wewnętrzne z różnicami kursowymi");
        const auto payments = paidInCurrency(period);
        money = moneyWithDifference(period.from, period.to);
        if (payments.empty() && money.empty())
            throw Error("W wybranym okresie nie ma wpisów z różnicami kursowymi.");
        return documentOf(InternalKind::ExchangeDifferences, period, exchangeDifferences(payments, money));
    };
    const StoredInternalDocument made = make("Różnice kursowe", reckon, [&](const StoredInternalDocument &document) {
        database().exec(R"(UPDATE firm."PLATNOSC" SET "@IRozniceKursDW"=?1 WHERE "@I" IN
                           (SELECT "p"."@I" FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                            WHERE )"
                            + DifferenceDay + R"( BETWEEN ?2 AND ?3 AND coalesce("p"."Paid",0)<>0
                              AND coalesce("p"."@IRozniceKursDW",0)=0))",
                        {document.id, period.from, period.to});
        for (const MoneyOut &one : money)
            UpdateRow("KP", one.item,
                      {{"@IRozniceKursDW", document.id}, {"RoznicaKurs", QVariant::fromValue(one.difference())}});
    });
    tellOfAssets(made.id);
    return made;
}

QDate missingExchangeDifference(QDate from, QDate to)
{
    storeDescribedPeriods();
    const QDate ofPayments =
        database()
            .value(R"(SELECT min("day") FROM (SELECT )" + DifferenceDay + R"( AS "day" FROM firm."PLATNOSC" AS "p"
                  JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                  WHERE )"
                       + MayHaveDifference + " AND coalesce(" + UntaxedDifference
                       + R"(,0)<>0 AND coalesce("p"."@IRozniceKursDW",0)=0) AS "late"
                  WHERE "day" BETWEEN ?1 AND ?2 AND NOT EXISTS(SELECT 1 FROM firm."DOWWEW" AS "d"
                    WHERE "d"."Rodzaj"=4 AND "day" BETWEEN "d"."DataOd" AND "d"."DataDo"))",
                   {from, to})
            .toDate();
    for (const MoneyOut &money : moneyWithDifference(from, ofPayments.isValid() ? ofPayments : to))
        if (DifferencesOf(money.date) == 0)
            return money.date;
    return ofPayments;
}
