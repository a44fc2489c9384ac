#include "internal/generators.h"

#include "base/formats.h"
#include "contractors/bookedpayments.h"
#include "contractors/kdm.h"
#include "core/detailrows.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/settings.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "engine/condition.h"
#include "internal/baddebtcosts.h"
#include "internal/summaries.h"
#include "ledger/dtmksiega.h"
#include "vat/baddebts.h"
#include <QRegularExpression>
#include <ranges>

namespace {

/// What `reckon` answers becomes the document. It refuses what can't be one: first before an economic event is added
/// for it, and again inside the transaction, where nobody else can change anything.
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

/// `earlier` are the documents that hold a part of the period, as lines of the message.
void refuseSecond(const QStringList &earlier, const QString &one, const QString &several)
{
    if (!earlier.isEmpty())
        throw Error("W wybranym okresie wystawiono już " + (earlier.size() == 1 ? one : several) + ":\r- "
                    + earlier.join("\r- "));
}

QString named(const QString &number, QDate date, const QString &description)
{
    return ("nr " + number + " z dnia " + formatDate(date) + ' ' + description).trimmed();
}

/// Documents of a kind that cover some day of the period.
QStringList documentsOverlapping(InternalKind kind, const DocumentPeriod &period, const QString &dated = "z dnia ")
{
    QStringList found;
    for (const auto &[number, date, from, to] : rowsOf<QString, QDate, QDate, QDate>(
             R"(SELECT "Nr dowodu","Data","DataOd","DataDo" FROM firm."DOWWEW"
                WHERE "Rodzaj"=?1 AND "DataOd"<=?3 AND "DataDo">=?2 ORDER BY "DataOd","@I")",
             {int(kind), period.from, period.to}))
        found << "nr " + number + ' ' + dated + formatDate(date) + ' ' + forPeriod(from, to);
    return found;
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

QString contractors()
{
    return dataModule<TKDM>().KontrT.SqlName();
}

/// Shows how far the reckoning is. Breaking it off ends it before anything is written. The second time, when others
/// wait for the transaction, nobody is asked.
class Reckoning {
public:
    Reckoning(size_t steps, const QString &caption, const QString &message)
        : m_progress(database().inTransaction() ? INT_MAX : 100, int(steps), caption, message)
    {
    }
    void step(const QString &message = {})
    {
        m_progress.step(message);
        if (m_progress.broken())
            throw AbortError();
    }

private:
    Progress m_progress;
};

} // namespace

// --- Sales that are only in the VAT register

static std::vector<SummaryLine> salesToSum(const DocumentPeriod &period)
{
    std::vector<SummaryLine> sales;
    for (const auto &[kind, buyerIsTaxpayer, number, date, untaxed, net, buyer] :
         rowsOf<EntryKind, bool, QString, QDate, Currency, Currency, QString>(
             R"(SELECT "k"."Rodzaj","k"."NabywcaPodatnikiem","k"."Nr dowodu","k"."Data wpisu","k"."SprzedazNettoNp",
                       "k"."Sprzedaz Netto","c"."Skrot" FROM firm."KSIEGA" AS "k"
                LEFT JOIN )"
                 + contractors() + R"( AS "c" ON "c"."@I"="k"."@IKontrah"
                WHERE "k"."Sprzedaz_okresowa"=1 AND "k"."Tylko rejestr VAT"=1 AND coalesce("k"."@IDowod",0)=0
                  AND "k"."Data wpisu" BETWEEN ?1 AND ?2
                ORDER BY "k"."Data wpisu","k"."Nr dowodu","k"."@I")",
             {period.from, period.to})) {
        const bool withUntaxed = kind == EntryKind::ServiceExport || (isSale(kind) && buyerIsTaxpayer);
        sales.push_back({number, date, buyer, withUntaxed ? net + untaxed : net});
    }
    return sales;
}

StoredInternalDocument MakeSalesSummary(const DocumentPeriod &period)
{
    const auto reckon = [&] {
        const auto sales = salesToSum(period); // also those that were typed after a first summary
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

// --- Exchange differences

static std::vector<PaidInCurrency> paidInCurrency(const DocumentPeriod &period)
{
    std::vector<PaidInCurrency> payments;
    auto &currencies = dataModule<TdtmWaluty>();
    for (const auto &[kind, side, paid, entered, lp, number, contractor, currency, asked, rate, askedPln, ratePaid,
                      paidPln, difference] :
         rowsOf<EntryKind, int, QDate, QDate, int, QString, QString, int, Currency, Currency, Currency,
                Currency, Currency, Currency>(R"(SELECT "k"."Rodzaj","p"."Rodzaj","p"."Data","k"."Data wpisu","k"."Lp",
                       "k"."Nr dowodu","c"."Skrot",
                       "p"."@IWalutaToPay","p"."ToPayWaluta","k"."Kurs","p"."ToPay","p"."Kurs","p"."Paid",
                       "p"."RoznicaKurs"
                FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                LEFT JOIN )" + contractors() + R"( AS "c" ON "c"."@I"="k"."@IKontrah"
                WHERE )" + DifferenceDay + R"( BETWEEN ?1 AND ?2 AND "p"."@IWalutaToPay"<>?3
                AND coalesce("p"."Paid",0)<>0 AND coalesce("p"."@IRozniceKursDW",0)=0 ORDER BY "p"."Data","k"."Lp","p"."@I")",
                                              {period.from, period.to, DM().ZlotyId()}))
        if (isSale(kind) || isPurchase(kind))
            payments.push_back({isSale(kind), side, paid, entered, lp, number, contractor, currencies.CodeOf(currency),
                                asked, rate, askedPln, ratePaid, paidPln, difference});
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

StoredInternalDocument MakeExchangeDifferences(const DocumentPeriod &period)
{
    storeDescribedPeriods();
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
        if (payments.empty())
            throw Error("W wybranym okresie nie ma wpisów z różnicami kursowymi.");
        return documentOf(InternalKind::ExchangeDifferences, period, exchangeDifferences(payments));
    };
    return make("Różnice kursowe", reckon, [&](const StoredInternalDocument &document) {
        database().exec(R"(UPDATE firm."PLATNOSC" SET "@IRozniceKursDW"=?1 WHERE "@I" IN
                           (SELECT "p"."@I" FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                            WHERE )"
                            + DifferenceDay + R"( BETWEEN ?2 AND ?3 AND coalesce("p"."Paid",0)<>0
                              AND coalesce("p"."@IRozniceKursDW",0)=0))",
                        {document.id, period.from, period.to});
    });
}

QDate earlierExchangeDifference(const DocumentPeriod &period)
{
    storeDescribedPeriods();
    return database()
        .value(R"(SELECT min("day") FROM (SELECT )" + DifferenceDay + R"( AS "day" FROM firm."PLATNOSC" AS "p"
                  JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                  WHERE coalesce("p"."RoznicaKurs",0)<>0 AND coalesce("p"."@IRozniceKursDW",0)=0) AS "late"
                  WHERE "day">=?1 AND "day"<?2 AND NOT EXISTS(SELECT 1 FROM firm."DOWWEW" AS "d"
                    WHERE "d"."Rodzaj"=4 AND "day" BETWEEN "d"."DataOd" AND "d"."DataDo"))",
               {QDate(period.from.year(), 1, 1), period.from})
        .toDate();
}

// --- Costs of unpaid purchases

namespace {

struct CostDocument {
    UnpaidPurchase purchase;
    int corrects = 0; ///< "@KorektaDoI"
    QString number, contractor;
};

const QString inLedger = R"(coalesce("k"."Tylko rejestr VAT",0)=0)";

/// Whether an entry still is what is corrected: a purchase among the costs of that day.
QString isCorrected(const char *day)
{
    return R"("k"."Rodzaj" IN )" + purchaseKinds.sql() + " AND " + inLedger + R"( AND "k"."Data wpisu"<=)" + day;
}

/// Those whose instalments become overdue in the period, or are paid in it too late.
std::vector<CostDocument> purchasesToCorrect(const DocumentPeriod &period)
{
    std::vector<CostDocument> documents;
    for (const auto &[id, corrects, number, entered, issued, contractor, toPay, due, paidOn] :
         rowsOf<int, int, QString, QDate, QDate, QString, Currency, QDate, QDate>(
             R"(SELECT "k"."@I","k"."@KorektaDoI","k"."Nr dowodu","k"."Data wpisu","k"."Data wystawienia","c"."Skrot",
                       "p"."ToPay","p"."Termin",CASE WHEN coalesce("p"."Paid",0)<>0 THEN "p"."Data" END
                FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                LEFT JOIN )"
                 + contractors() + R"( AS "c" ON "c"."@I"="k"."@IKontrah"
                WHERE )"
                 + isCorrected("?6") + R"( AND "p"."Rodzaj"=1 AND "p"."@I" IN (
                    SELECT "@I" FROM firm."PLATNOSC" WHERE "Termin" BETWEEN ?1 AND ?2
                    UNION SELECT "@I" FROM firm."PLATNOSC" WHERE "Data" BETWEEN ?5 AND ?6
                    UNION SELECT "i"."@I" FROM firm."KSIEGA" AS "e" JOIN firm."PLATNOSC" AS "i" ON "i"."@IDoc"="e"."@I"
                          WHERE "e"."Data wpisu" BETWEEN ?3 AND ?4)
                ORDER BY "k"."@I","p"."@I")",
             {period.from.addDays(-30), period.to.addDays(-30), period.from.addDays(-90), period.to.addDays(-90),
              period.from, period.to})) {
        const bool listed = !documents.empty() && documents.back().purchase.id == id;
        if (!listed && callsForCostCorrection({toPay, due, paidOn}, issued, entered, {period.from, period.to}))
            documents.push_back({{id, entered, issued}, corrects, number, contractor});
    }
    return documents;
}

/// The purchase with its corrections, and other corrections of what it corrects itself, up to the end of the period.
QString groupOf(const CostDocument &document)
{
    const QString others =
        document.corrects > 0 ? R"( OR "k"."@KorektaDoI"=)" + QString::number(document.corrects) : QString();
    return inLedger + R"( AND "k"."@I">=?1 AND "k"."Data wpisu"<=?2 AND ("k"."@I"=?1 OR "k"."@KorektaDoI"=?1)" + others
        + ')';
}

std::vector<GroupInstalment> instalmentsOf(const CostDocument &document, QDate to)
{
    std::vector<GroupInstalment> instalments;
    for (const auto &[entry, side, toPay, paid, due, paidOn] : rowsOf<int, int, Currency, Currency, QDate, QDate>(
             R"(SELECT "k"."@I","p"."Rodzaj","p"."ToPay","p"."Paid","p"."Termin","p"."Data" FROM firm."PLATNOSC" AS "p"
                JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc" WHERE )"
                 + groupOf(document) + R"( ORDER BY "k"."@I","p"."@I")",
             {document.purchase.id, to}))
        instalments.push_back({entry, side, toPay, paid, due, paidOn});
    return instalments;
}

Currency sumOf(const QString &sql, const CostDocument &document, QDate to, std::optional<int> upTo)
{
    const QString cut = upTo ? R"( AND "k"."@I"<)" + QString::number(*upTo) : QString();
    const auto sums = rowsOf<Currency>(sql + groupOf(document) + cut, {document.purchase.id, to});
    return std::get<0>(sums.front());
}

/// What the purchase still has to be corrected by, with its corrections that are in the books by now, if nothing was
/// paid after `paidUntil`.
Currency missingCorrection(const CostDocument &document, QDate to, QDate paidUntil)
{
    const OverdueShare share = overdueShare(document.purchase, instalmentsOf(document, to), paidUntil);
    const Currency cost = sumOf(R"(SELECT sum("p"."Netto") FROM firm."KSIEGPOZ" AS "p" JOIN firm."KSIEGA" AS "k"
                 ON "k"."@I"="p"."@IKsiega" WHERE "p"."Kolumna" IN )"
                                    + ledgerCostColumns.sql() + " AND ",
                                document, to, share.upTo);
    const Currency before = sumOf(R"(SELECT sum("p"."Kwota") FROM firm."DWPOZ" AS "p" JOIN firm."KSIEGA" AS "k"
                 ON "k"."@I"="p"."@IKsiegaPitDebt" JOIN firm."DOWWEW" AS "d" ON "d"."@I"="p"."@IDW"
                 WHERE coalesce("d"."DataDo","d"."Data")<=?2 AND )",
                                  document, to, share.upTo);
    return costCorrection(cost, share, before);
}

/// Below 0 takes costs back.
InternalPosition costPosition(int entry, Currency amount, const QString &description)
{
    return {.column = otherCostsColumn, .amount = amount, .description = description, .correctedEntry = entry};
}

std::vector<InternalPosition> costCorrections(const std::vector<CostDocument> &purchases, const DocumentPeriod &period)
{
    std::vector<InternalPosition> corrections;
    Reckoning reckoning(purchases.size(), "Złe długi - korekta kosztów",
                        "Sprawdzanie okresu od " + formatDate(period.from) + " do " + formatDate(period.to));
    for (const CostDocument &document : purchases) {
        reckoning.step();
        const Currency amount = missingCorrection(document, period.to, period.to);
        if (!amount.isZero())
            corrections.push_back(
                costPosition(document.purchase.id, amount,
                             correctedPurchase(document.number, document.purchase.entered, document.contractor)));
    }
    return corrections;
}

/// What the documents say of an entry, which may be gone.
struct Corrected {
    QDate last; ///< the end of the period of the last one
    Currency amount;
    QString description;
};

QMap<int, Corrected> correctedEntries()
{
    QMap<int, Corrected> entries;
    for (const auto &[entry, last, amount, description] : rowsOf<int, QDate, Currency, QString>(
             R"(SELECT "p"."@IKsiegaPitDebt",max(coalesce("d"."DataDo","d"."Data")),sum("p"."Kwota"),max("p"."Opis")
                FROM firm."DWPOZ" AS "p" JOIN firm."DOWWEW" AS "d" ON "d"."@I"="p"."@IDW"
                WHERE "p"."@IKsiegaPitDebt">0 GROUP BY 1)"))
        entries[entry] = {last, amount, description};
    return entries;
}

/// Those of the entries that are corrected.
std::vector<CostDocument> documentsOf(const QList<int> &entries, QDate to)
{
    std::vector<CostDocument> documents;
    const auto [condition, values] = keyCondition(R"("k"."@I")", entries);
    for (const auto &[id, corrects, number, entered, issued, contractor] :
         rowsOf<int, int, QString, QDate, QDate, QString>(
             R"(SELECT "k"."@I","k"."@KorektaDoI","k"."Nr dowodu","k"."Data wpisu","k"."Data wystawienia","c"."Skrot"
                FROM firm."KSIEGA" AS "k" LEFT JOIN )"
                 + contractors() + R"( AS "c" ON "c"."@I"="k"."@IKontrah" WHERE )" + condition + " AND "
                 + isCorrected("?") + R"( ORDER BY "k"."@I")",
             values + QVariantList{to}))
        documents.push_back({{id, entered, issued}, corrects, number, contractor});
    return documents;
}

/// The first day whose purchases the documents before this period should have: the year before has its own when the
/// firm made any then.
QDate correctedSince(const DocumentPeriod &period)
{
    const QDate year(period.from.year(), 1, 1), before = year.addYears(-1);
    return documentsOverlapping(InternalKind::BadDebts, {{}, before, year.addDays(-1)}).isEmpty() ? year : before;
}

/// What the document of a period holds.
struct CostCorrections {
    std::vector<InternalPosition> now; ///< it happened in the period
    /// What the documents before should have, by the books as they are now: a payment was taken off since, or found
    /// late, a purchase was changed, or it is gone and its correction stands alone.
    std::vector<InternalPosition> missed;
};

CostCorrections toCorrect(const DocumentPeriod &period)
{
    const QMap<int, Corrected> corrected = correctedEntries();
    const auto lastOf = [&](int entry) { return corrected.value(entry).last; };
    std::vector<CostDocument> now = purchasesToCorrect(period), missed;
    QSet<int> known;
    for (const CostDocument &document : now)
        known << document.purchase.id;
    std::erase_if(now, [&](const CostDocument &document) { // a later one made up for it
        const QDate last = lastOf(document.purchase.id);
        return last > period.to && missingCorrection(document, last, last).isZero();
    });

    const QDate before = period.from.addDays(-1), since = correctedSince(period);
    QList<int> earlier = corrected.keys();
    if (since <= before)
        for (const CostDocument &document : purchasesToCorrect({{}, since, before}))
            if (!corrected.contains(document.purchase.id))
                earlier << document.purchase.id;
    earlier.removeIf([&](int entry) { return known.contains(entry) || lastOf(entry) > period.to; });
    if (!earlier.isEmpty())
        missed = documentsOf(earlier, period.to);
    for (const CostDocument &document : missed)
        earlier.removeOne(document.purchase.id);
    std::erase_if(missed, [&](const CostDocument &document) {
        return missingCorrection(document, period.to, std::max(before, lastOf(document.purchase.id))).isZero();
    });

    CostCorrections found{costCorrections(now, period), costCorrections(missed, period)};
    for (const int entry : std::as_const(earlier))
        if (const Corrected alone = corrected.value(entry); !alone.amount.isZero())
            found.missed.push_back(costPosition(entry, -alone.amount, alone.description));
    return found;
}

/// What one more document for the end of the year before would hold, if that is still open.
Currency missedYearBefore(const DocumentPeriod &period)
{
    const QDate end(period.from.year() - 1, 12, 31);
    Currency sum;
    if (correctedSince(period) > end || GeneralCloseDate() >= end)
        return sum;
    const CostCorrections december = toCorrect({end, {end.year(), 12, 1}, end});
    for (const auto &positions : {december.now, december.missed})
        for (const InternalPosition &position : positions)
            sum += position.amount;
    return sum;
}

/// What was typed into the documents before may be meant so, and one of them may still be to come.
bool takesMissed(const std::vector<InternalPosition> &corrections, const DocumentPeriod &period)
{
    constexpr size_t most = 10;
    QStringList lines;
    for (const InternalPosition &correction : corrections | std::views::take(most))
        lines << "- " + correction.description + ": " + formatMoney(correction.amount);
    if (corrections.size() > most)
        lines << QString("- i inne, razem %1").arg(corrections.size());
    QString advice = "Jeżeli dowodu za któryś z tych okresów jeszcze nie ma, odpowiedz \"Nie\" i utwórz go najpierw.";
    if (const Currency amount = missedYearBefore(period); !amount.isZero())
        advice += QString("\r\r%1 należy z tego do kosztów roku %2. Żeby zmieniło jego dochód, odpowiedz \"Nie\", "
                          "zmień okres (F12) na grudzień %2 i utwórz za niego jeszcze jeden taki dowód.")
                      .arg(formatMoney(amount))
                      .arg(period.from.year() - 1);
    return ConfirmMsg("Według obecnych zapłat i kwot tych zakupów ich koszty trzeba było skorygować we wcześniejszych "
                      "okresach inaczej, niż jest w dowodach \"Złe długi - korekta kosztów\", albo zakupu już nie "
                      "ma:\r"
                          + lines.join('\r') + "\r\rUjąć te różnice w tym dowodzie? " + advice,
                      Buttons::YesNo, Answer::Yes)
        == Answer::Yes;
}

} // namespace

BadDebtDocument CorrectCostsForBadDebts(const DocumentPeriod &period)
{
    BadDebtDocument made;
    std::optional<bool> withMissed; ///< asked once, before the transaction
    const auto reckon = [&] {
        const auto refuseOverlapping = [](const DocumentPeriod &days) {
            refuseSecond(documentsOverlapping(InternalKind::BadDebts, days, "z "), "DW \"Złe długi - korekta kosztów\"",
                         "DW \"Złe długi - korekta kosztów\"");
        };
        refuseOverlapping({{}, period.to.addDays(1), period.to}); // one that goes on behind it has some of this
        InternalDocument document = documentOf(InternalKind::BadDebts, period, {});
        document.from = period.from;
        document.to = period.to;
        if (period.from.year() >= 2013) {
            const auto [now, missed] = toCorrect(period);
            document.positions = now;
            if (!withMissed)
                withMissed = !missed.empty() && takesMissed(missed, period);
            if (*withMissed)
                document.positions.insert(document.positions.end(), missed.begin(), missed.end());
        }
        if (document.positions.empty()) { // else purchases were typed after a first correction
            refuseOverlapping(period);
            throw Error("Brak złych długów w wybranym okresie.");
        }
        made.count = int(document.positions.size());
        made.amount = 0;
        for (const InternalPosition &position : document.positions)
            made.amount += position.amount;
        return document;
    };
    made.document = make("Złe długi - korekta kosztów", reckon, {});
    return made;
}
