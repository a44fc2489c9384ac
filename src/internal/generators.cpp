#include "internal/generators_p.h"

#include "base/formats.h"
#include "contractors/kdm.h"
#include "core/detailrows.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "data/vatmodes.h"
#include "internal/links.h"
#include "ledger/dtmksiega.h"
#include "payments/bookedpayments.h"
#include <QRegularExpression>

namespace generators {

StoredInternalDocument make(const QString &event, const std::function<InternalDocument()> &reckon,
                            const std::function<void(const StoredInternalDocument &)> &link)
{
    reckon();
    const int id = eventNamed(event);
    Transaction together(database(), database().firmFolder());
    InternalDocument document = reckon();
    document.event = id;
    const auto stored = storeInternalDocument(document, link);
    Transaction::afterCommit(database(), [] { dataModule<TdtmKsiega>().numbers.showWritten(); });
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
    return dataModule<TKDM>().KontrT.sqlName();
}

static QString named(const QString &number, QDate date, const QString &description)
{
    return ("nr " + number + " z dnia " + formatDate(date) + ' ' + description).trimmed();
}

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

} // namespace generators

using namespace generators;

static std::vector<PaidInCurrency> paidInCurrency(const DocumentPeriod &period)
{
    std::vector<PaidInCurrency> payments;
    auto &currencies = dataModule<TdtmWaluty>();
    for (const auto &[kind, side, paid, entered, lp, number, contractor, currency, asked, rate, askedPln, ratePaid,
                      paidPln, difference, booked] :
         rowsOf<EntryKind, int, QDate, QDate, int, QString, QString, int, Currency, Currency, Currency, Currency,
                Currency, Currency, Currency>(
             R"(SELECT "k"."Rodzaj","p"."Rodzaj","p"."Data","k"."Data wpisu","k"."Lp","k"."Nr dowodu","c"."Skrot",
                       "p"."@IWalutaToPay","p"."ToPayWaluta","k"."Kurs","p"."ToPay","p"."Kurs","p"."Paid",
                       "p"."RoznicaKurs",)"
                 + BookedDifference + R"(
                FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                LEFT JOIN )"
                 + contractors() + R"( AS "c" ON "c"."@I"="k"."@IKontrah"
                WHERE )"
                 + DifferenceDay + R"( BETWEEN ?1 AND ?2 AND "p"."@IWalutaToPay"<>?3
                AND coalesce("p"."Paid",0)<>0 AND coalesce("p"."@IRozniceKursDW",0)=0 ORDER BY "p"."Data","k"."Lp","p"."@I")",
             {period.from, period.to, DM().zlotyId()}))
        if (isSale(kind) || isPurchase(kind))
            payments.push_back({isSale(kind), side, paid, entered, lp, number, contractor, currencies.CodeOf(currency),
                                asked, rate, askedPln, ratePaid, paidPln, difference,
                                difference - (side == 1 ? -booked : booked)});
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
            updateRow("DOWWEW", id, {{"DataOd", day(1)}, {"DataDo", day(2)}});
        }
}

StoredInternalDocument makeExchangeDifferences(const DocumentPeriod &period)
{
    storeDescribedPeriods();
    const auto reckon = [&] {
        const QStringList earlier = documentsNamed(
            R"(SELECT "@I" FROM firm."DOWWEW" WHERE "Rodzaj"=4 AND "DataOd"<=?2 AND "DataDo">=?1)", period);
        refuseSecond(earlier, "dowód wewnętrzny z różnicami kursowymi", "dowody wewnętrzne z różnicami kursowymi");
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
        refuseTypedLinks(document.id);
    });
}

QDate missingExchangeDifference(QDate from, QDate to)
{
    storeDescribedPeriods();
    return database()
        .value(R"(SELECT min("day") FROM (SELECT )" + DifferenceDay + R"( AS "day" FROM firm."PLATNOSC" AS "p"
                  JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                  WHERE coalesce("p"."RoznicaKurs",0)<>0 AND )"
                   + BookedDifference + R"(<>0 AND coalesce("p"."@IRozniceKursDW",0)=0) AS "late"
                  WHERE "day" BETWEEN ?1 AND ?2 AND NOT EXISTS(SELECT 1 FROM firm."DOWWEW" AS "d"
                    WHERE "d"."Rodzaj"=4 AND "day" BETWEEN "d"."DataOd" AND "d"."DataDo"))",
               {from, to})
        .toDate();
}
