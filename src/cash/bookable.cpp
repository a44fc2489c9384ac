#include "cash/bookable.h"

#include "base/formats.h"
#include "cash/dtmkasa.h"
#include "cash/paidtogether.h"
#include "contractors/bookedpayments.h"
#include "contractors/dtmplatnosc.h"
#include "core/exceptions.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "engine/condition.h"
#include "ledger/booking.h"
#include "settlements/items.h"
#include "settlements/operations.h"
#include <algorithm>
#include <map>

static QString isoDay(QDate date)
{
    return '\'' + date.toString(Qt::ISODate) + '\'';
}

QString bookableCondition(const CashReport &report, const BookablePayments &wanted)
{
    using enum BookableRange;
    const int currency = report.currency == 0 ? DM().ZlotyId() : report.currency;
    QStringList parts{R"(A."@IDoc"=B."@I" AND coalesce(A."@IKP",0)=0 AND coalesce(A."@IKomp",0)=0)",
                      QString(R"(A."Rodzaj"=%1 AND A."@IWalutaToPay"=%2)").arg(wanted.side).arg(currency)};
    if (wanted.range == Paid)
        parts << R"(coalesce(A."Paid",0)<>0)";
    else if (wanted.range != All)
        parts << R"(coalesce(A."Paid",0)=0)";
    if (wanted.range == Overdue)
        parts << R"(A."Termin"<)" + isoDay(WorkingDate());
    if (wanted.range == Paid && wanted.ofReport)
        parts << R"(A."Data" BETWEEN )" + isoDay(report.from.date()) + " AND " + isoDay(report.to.date());
    if (const int form = wanted.ownForm ? report.form() : wanted.form; wanted.ownForm || form > 0)
        parts << QString(R"(coalesce(A."@IForma",0)=%1)").arg(form);
    if (wanted.byNumber)
        parts << R"(upper(B."Nr dowodu") LIKE upper(:Number))";
    return parts.join("\nAND ");
}

std::pair<QDate, QDate> dueDays(DueWeek week, QDate today)
{
    if (week == DueWeek::Any || week == DueWeek::Chosen)
        return {};
    const QDate monday = today.addDays(1 - today.dayOfWeek() - 7 * (int(week) - 1));
    return {week == DueWeek::Earlier ? QDate() : monday, monday.addDays(6)};
}

int countBookable(const CashReport &report, int side)
{
    return database()
        .value(R"(SELECT count(*) FROM firm."PLATNOSC" A JOIN firm."KSIEGA" B ON B."@I"=A."@IDoc" WHERE )"
               + bookableCondition(report, {.side = side}))
        .toInt();
}

QStringList paidBesideReports(const CashReport &report)
{
    QStringList documents;
    CashReport until = report;
    until.from = database()
                     .value(R"(SELECT min("Od") FROM firm."KASA" WHERE "@IKasa"=?1 AND "Od">=?2)",
                            {report.desk, QDate(report.to.date().year(), 1, 1).startOfDay()})
                     .toDateTime();
    if (report.desk == 0 || !until.from.isValid())
        return documents;
    for (const int side : {0, 1})
        for (const auto &[number, paid, amount] : rowsOf<QString, QDate, Currency>(
                 R"(SELECT B."Nr dowodu",A."Data",A."PaidWaluta"
                    FROM firm."PLATNOSC" A JOIN firm."KSIEGA" B ON B."@I"=A."@IDoc" WHERE )"
                 + bookableCondition(until, {.side = side}) + R"( ORDER BY A."Data",A."@I")"))
            documents << "- " + number + " z " + formatDate(paid) + ": " + formatAmount(side == 0 ? amount : -amount);
    return documents;
}

namespace {

struct LaterDocuments {
    QString question; ///< its beginning, which names them; "" without any
    QList<int> inTime; ///< the other payments
};

QString listed(const QStringList &documents)
{
    constexpr int named = 5;
    return documents.mid(0, named).join(", ")
        + (documents.size() > named ? " i inne (" + QString::number(documents.size()) + ')' : QString());
}

LaterDocuments laterDocuments(const QList<int> &payments, QDate paidOn)
{
    if (payments.isEmpty())
        return {};
    QStringList later;
    QList<int> inTime = payments;
    for (const SettlementItem &item : itemsOf(payments)) {
        const bool paidAhead = item.paidOn.isValid() && item.paidOn < item.issued; // as somebody typed it
        if (!(item.issued > paidOn) || paidAhead)
            continue;
        later << item.number + " z " + formatDate(item.issued);
        inTime.removeOne(item.id);
    }
    if (later.isEmpty())
        return {{}, payments};
    return {"Po dniu tej płatności (" + formatDate(paidOn) + ") wystawiono: " + listed(later) + ".\r", inTime};
}

} // namespace

QList<int> AskAboutLaterDocuments(const QList<int> &payments, QDate paidOn)
{
    const auto [question, inTime] = laterDocuments(payments, paidOn);
    if (question.isEmpty())
        return payments;
    if (inTime.isEmpty()) {
        GoOnOnlyIfConfirmed(question + "Kontynuować?");
        return payments;
    }
    const Answer answer =
        ConfirmMsg(question + "Rozliczyć także to? \"Nie\" rozlicza tylko pozostałe wybrane dokumenty.",
                   Buttons::YesNoCancel, Answer::No);
    if (answer != Answer::Yes && answer != Answer::No)
        throw AbortError();
    return answer == Answer::Yes ? payments : inTime;
}

void AskBeforePaidOn(const QList<int> &payments, QDate paidOn)
{
    if (const QString question = laterDocuments(payments, paidOn).question; !question.isEmpty())
        GoOnOnlyIfConfirmed(question + "Kontynuować?");
}

void AskBeforeMovingTo(const QList<int> &payments, QDate day)
{
    QStringList paid;
    for (const SettlementItem &item : itemsOf(payments))
        if (!item.paid.isZero() && !item.booked && item.paidOn != day)
            paid << item.number + " z datą " + formatDate(item.paidOn);
    if (!paid.isEmpty())
        GoOnOnlyIfConfirmed("Zapłata jest już wpisana: " + listed(paid) + ".\rPo zaksięgowaniu będzie miała datę "
                            + formatDate(day) + ". Kontynuować?");
}

int IssueCashDocument(int payment)
{
    const QList<Row> found = StoredRows("PLATNOSC", R"("@I"=?1)", {payment});
    if (found.isEmpty())
        throw Error("Tej płatności już nie ma: inny użytkownik zmienił jej dokument.");
    const Row &row = found[0];
    const QDate day = row["Paid"].asCurrency().isZero() ? WorkingDate() : row["Data"].asDate();
    const int currency = row["@IWalutaToPay"].asInteger();
    // In the currency of the payment where there is such a desk, and of its form before others.
    const auto reports = rowsOf<int>(
        R"(SELECT r."@I" FROM firm."KASA" r JOIN firm."DOCTYPE" d ON d."@I"=r."@IKasa"
           WHERE coalesce(r."Closed",0)<>1 AND r."Od"<?2 AND r."Do">=?1 AND coalesce(r."@IWaluta",?3) IN (?3,?4)
           ORDER BY CASE WHEN coalesce(r."@IWaluta",?3)=?4 THEN 0 ELSE 1 END,
                    CASE WHEN d."@IForma"=?5 THEN 0 ELSE 1 END,r."Od",r."@I" LIMIT 1)",
        {day, day.addDays(1), DM().ZlotyId(), currency == 0 ? DM().ZlotyId() : currency, row["@IForma"].value()});
    if (reports.empty())
        throw Error("Brak otwartego raportu kasowego, który obejmuje dzień " + formatDate(day)
                    + ". Utwórz go w oknie KASA/BANK.");
    const int report = std::get<0>(reports.front());
    AskAboutLaterDocuments({payment}, day);
    AskAboutPaidVat({{payment, day}});
    return BookCashItems({{.report = report,
                           .kind = row["Rodzaj"].asInteger() == 0 ? CashItemKind::Receipt : CashItemKind::Payment,
                           .date = dateInReport(cashReport(report), {day, workingTime().time()}),
                           .contractor = row["@IKontrah"].asInteger(),
                           .settlementCurrency = currency,
                           .payments = {{.payment = payment}}}})[0];
}

/// The days of payments that were made while the report runs: they stay.
static std::map<int, QDate> paidInReport(const CashReport &report)
{
    std::map<int, QDate> days;
    for (const auto &[payment, day] :
         rowsOf<int, QDate>(R"(SELECT "@I","Data" FROM firm."PLATNOSC" WHERE "Data" BETWEEN ?1 AND ?2 AND "Paid"<>0)",
                            {report.from.date(), report.to.date()}))
        days[payment] = day;
    return days;
}

/// Where money of no document is looked for: SQL over its payment "p" and report "r", with ?1.
struct MoneyReported {
    QString condition;
    int value;
};

static MoneyReported inSeriesOf(const CashReport &report)
{
    return {report.desk > 0 ? R"(r."@IKasa"=?1)" : R"(r."@IBankAcc"=?1)", report.numbering()};
}

/// The day of such money that came a weekend apart and belongs to no document, or "".
static QString moneyWithoutDocument(const MoneyReported &where, const PayingItem &item, Currency balance)
{
    constexpr int daysApart = 3;
    const auto found =
        rowOf<QDate>(QString(R"(SELECT p."Data" FROM firm."PLATNOSC" p JOIN firm."KP" k ON k."@I"=p."@IKP"
                   JOIN firm."KASA" r ON r."@I"=k."@IKB"
                   WHERE %1 AND p."@IKontrah"=?2 AND p."Rodzaj"=?3 AND abs(p."Paid"-?4)<0.001 AND p."@IKP"<>?5
                     AND p."Data" BETWEEN ?6 AND ?7 AND coalesce(p."@IDoc",0)=0 AND NOT %2 AND NOT %3 ORDER BY p."@I")")
                         .arg(where.condition, isReturned("p"), paysInterestNote("p")),
                     {where.value, item.contractor, int(balance < 0), balance.abs().toDouble(), item.id,
                      item.date.addDays(-daysApart), item.date.addDays(daysApart)});
    return found ? formatDate(std::get<0>(*found))
            + ", bez dokumentu. Jeżeli to ta sama, zrezygnuj z tej pozycji i połącz tamtą z dokumentem w rozrachunkach "
              "(\"Skojarz\")."
                 : QString();
}

/// The day of another item like this one, and what it paid, or "".
static QString itemOfSameDay(const MoneyReported &where, const PayingItem &item, Currency balance)
{
    const auto found =
        rowOf<int>(QString(R"(SELECT k."@I" FROM firm."KP" k JOIN firm."KASA" r ON r."@I"=k."@IKB"
                   WHERE %1 AND k."@IKontrah"=?2 AND k."@I"<>?3 AND k."Data">=?4 AND k."Data"<?5
                     AND abs(k."Obrot_WN"-k."Obrot_MA"-?6)<0.001
                     AND EXISTS (SELECT 1 FROM firm."PLATNOSC" p WHERE p."@IKP"=k."@I" AND NOT %2) ORDER BY k."@I")")
                       .arg(where.condition, isReturned("p")),
                   {where.value, item.contractor, item.id, item.date, item.date.addDays(1), balance.toDouble()});
    if (!found)
        return {};
    QStringList documents;
    for (const Row &payment :
         StoredRows("PLATNOSC", R"("@IKP"=?1 AND "Nr_faktury" IS NOT NULL)", {std::get<0>(*found)}))
        documents << payment["Nr_faktury"].asString();
    return formatDate(item.date) + (documents.isEmpty() ? QString() : ": " + listed(documents)) + '.';
}

void AskAboutReported(const CashReport &report, const PayingItem &item, bool paysDocuments)
{
    const Currency balance = balanceOf(item);
    if (item.contractor == 0 || balance.isZero())
        return;
    const MoneyReported series = inSeriesOf(report);
    QString found = paysDocuments ? moneyWithoutDocument(series, item, balance) : QString();
    if (found.isEmpty())
        found = itemOfSameDay(series, item, balance);
    if (!found.isEmpty())
        GoOnOnlyIfConfirmed(QString("W raporcie jest już %1 tego kontrahenta na tę kwotę (%2) z %3\r\rZapisać tę "
                                    "pozycję mimo to?")
                                .arg(balance < 0 ? "wypłata" : "wpłata", formatAmount(balance.abs()), found));
}

namespace {

/// Payments of documents, as their user typed them, that may be one.
struct TypedPayments {
    QList<int> payments;
    Currency amount;
    QStringList numbers; ///< of the documents

    TypedPayments &operator+=(const TypedPayments &other)
    {
        payments << other.payments;
        amount += other.amount;
        numbers << other.numbers;
        return *this;
    }
};

/// Finds money of no document that may be what these tell of.
class ReportedMoney {
public:
    using Payer = std::tuple<int, int, int>; ///< contractor, side and currency

    explicit ReportedMoney(const MoneyReported &where)
    {
        const PaymentSql sql = paymentSql("p");
        for (const auto &[id, day, contractor, side, currency, amount] : rowsOf<int, QDate, int, int, int, Currency>(
                 QString(R"(SELECT p."@I",p."Data",p."@IKontrah",p."Rodzaj",%1,%2 FROM firm."PLATNOSC" p
                            JOIN firm."KP" k ON k."@I"=p."@IKP" JOIN firm."KASA" r ON r."@I"=k."@IKB"
                            WHERE %3 AND coalesce(p."@IDoc",0)=0 AND p."@IKontrah">0 AND NOT %4 ORDER BY p."@I")")
                     .arg(sql.currency, sql.paid, where.condition, isReturned("p")),
                 {where.value}))
            m_free.emplace(std::pair{Payer{contractor, side, currency}, amount.raw()}, std::pair{id, day});
    }

    /// Its row, which stands for nothing else then; 0 without any. Money of several payments came about their day.
    int take(const Payer &payer, const TypedPayments &typed, QDate day)
    {
        constexpr int daysApart = 3; // a weekend
        const auto [first, last] = m_free.equal_range({payer, typed.amount.raw()});
        const auto found = std::find_if(first, last, [&](const auto &money) {
            return typed.payments.size() == 1 || std::abs(day.daysTo(money.second.second)) <= daysApart;
        });
        return found == last ? 0 : m_free.extract(found).mapped().first;
    }

private:
    std::multimap<std::pair<Payer, qint64>, std::pair<int, QDate>> m_free; ///< rows and days, also by amount
};

} // namespace

/// Such money with the payments that it may be: each by itself first, then several that were typed with one day.
static std::vector<std::pair<int, TypedPayments>> recogniseReported(const MoneyReported &where,
                                                                    const QList<int> &payments)
{
    ReportedMoney reported(where);
    std::vector<std::pair<int, TypedPayments>> same;
    std::map<std::pair<ReportedMoney::Payer, QDate>, std::vector<TypedPayments>> left;
    for (const SettlementItem &item : itemsOf(payments)) {
        if (item.isOverpaid())
            continue;
        const ReportedMoney::Payer payer{item.contractor, item.side, item.currency};
        const TypedPayments typed{{item.id}, (item.paid.isZero() ? item.toPay : item.paid).foreign, {item.number}};
        if (const int money = reported.take(payer, typed, item.paidOn))
            same.emplace_back(money, typed);
        else if (item.isPaidByHand())
            left[{payer, item.paidOn}].push_back(typed);
    }
    for (const auto &[of, typed] : left) {
        QSet<int> known;
        for (const TypedPayments &sum : paidTogether(typed)) {
            const QSet<int> rows(sum.payments.begin(), sum.payments.end());
            if (rows.size() == 1 || known.intersects(rows))
                continue;
            if (const int money = reported.take(of.first, sum, of.second)) {
                same.emplace_back(money, sum);
                known.unite(rows);
            }
        }
    }
    return same;
}

/// What is reported is joined to these payments, as after a bank statement, and they are booked already. Answers its
/// rows.
static QList<int> joinReported(const MoneyReported &where, QList<int> &payments, const QString &otherwise)
{
    const auto same = recogniseReported(where, payments);
    if (same.empty())
        return {};
    QStringList texts;
    for (const auto &[money, typed] : same)
        texts << typed.numbers.join(", ") + ", " + formatAmount(typed.amount);
    const Answer answer = ConfirmMsg("Na kwoty tych dokumentów są już w raportach wpłaty lub wypłaty bez dokumentu:\r\n"
                                         + firstLines(texts) + "\r\n\r\nPołączyć je z tymi dokumentami? " + otherwise,
                                     Buttons::YesNoCancel, Answer::Yes);
    if (answer == Answer::No)
        return {};
    if (answer != Answer::Yes)
        throw AbortError();
    QList<int> joined;
    for (const auto &[money, typed] : same) {
        AssociateItems(QList{money} + typed.payments, WorkingDate());
        payments.removeIf([&typed](int payment) { return typed.payments.contains(payment); });
        joined << money;
    }
    return joined;
}

static const QString leftFree = "\"Nie\" zostawia te kwoty jako nadpłaty.";

void JoinTypedPayments(QList<int> payments)
{
    const SettlementItems items = itemsOf(payments);
    if (!items.empty()) // of one document, paid as it says
        joinReported({R"(EXISTS (SELECT 1 FROM firm."PLATNOSC" t WHERE t."@IDoc"=?1 AND t."@IKontrah"=p."@IKontrah"
                                 AND t."@IForma"=p."@IForma"))",
                      items.front().document},
                     payments, leftFree);
}

void JoinReportedPayments(const CashReport &report, int contractor)
{
    const QString ofHim = contractor == 0 ? QString() : R"( AND A."@IKontrah"=)" + QString::number(contractor);
    QList<int> payments;
    for (const int side : {0, 1})
        for (const auto &[payment] :
             rowsOf<int>(R"(SELECT A."@I" FROM firm."PLATNOSC" A JOIN firm."KSIEGA" B ON B."@I"=A."@IDoc" WHERE )"
                         + bookableCondition(report, {.side = side}) + ofHim + R"( ORDER BY A."Data",A."@I")"))
            payments << payment;
    if (!payments.isEmpty())
        joinReported(inSeriesOf(report), payments, leftFree);
}

QList<int> BookAutomatically(const CashReport &report, int side, const QList<int> &all,
                             const std::function<bool(int done)> &goOn)
{
    QList<int> chosen = all,
               booked = joinReported(inSeriesOf(report), chosen, "\"Nie\" księguje te kwoty jeszcze raz.");
    const QDateTime now = dateInReport(report, workingTime());
    const std::map<int, QDate> days = paidInReport(report);
    const auto isPaid = [&](int payment) { return days.contains(payment); };
    const auto dayOf = [&](int payment) { return isPaid(payment) ? days.at(payment) : now.date(); };
    QList<int> payments = chosen, paidNow;
    std::ranges::remove_copy_if(chosen, std::back_inserter(paidNow), isPaid);
    paidNow = AskAboutLaterDocuments(paidNow, now.date());
    AskBeforeMovingTo(paidNow, now.date());
    AskAboutPaidVat(comingPayments(paidNow, now.date()));
    payments.removeIf([&](int payment) { return !isPaid(payment) && !paidNow.contains(payment); });
    std::ranges::stable_sort(payments, {}, dayOf); // their numbers follow their days
    const QString bankNumber = report.ofBank ? TdtmKasa::LastBankNumber(report.id) : QString();
    const auto book = [&](const QList<int> &some) {
        std::map<int, int> contractors;
        const auto [condition, values] = keyCondition(R"("@I")", some);
        for (const auto &[payment, contractor] :
             rowsOf<int, int>(R"(SELECT "@I","@IKontrah" FROM firm."PLATNOSC" WHERE )" + condition, values))
            contractors[payment] = contractor;
        std::vector<CashItemValues> items;
        QDateTime date;
        for (const int payment : some) {
            if (!contractors.contains(payment))
                throw Error("Tej płatności już nie ma: inny użytkownik zmienił jej dokument.");
            if (items.empty() || dayOf(payment) != dayOf(some[qsizetype(items.size()) - 1]))
                date = dateInReport(report, {dayOf(payment), now.time()});
            items.push_back({.report = report.id,
                             .kind = side == 0 ? CashItemKind::Receipt : CashItemKind::Payment,
                             .date = date,
                             .contractor = contractors[payment],
                             .number = bankNumber,
                             .payments = {{.payment = payment}}});
        }
        BookCashItems(items);
        booked << some;
    };
    constexpr qsizetype atOnce = 100; // between them the user can stop
    for (qsizetype done = 0; done < payments.size() && (!goOn || goOn(int(done))); done += atOnce) {
        const QList<int> some = payments.mid(done, atOnce);
        try {
            book(some);
        } catch (const Error &) {
            for (const int payment : some)
                showErrors([&] { book({payment}); });
        }
    }
    return booked;
}
