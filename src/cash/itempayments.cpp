#include "cash/itempayments.h"

#include "base/mapped.h"
#include "core/typedrows.h"
#include "currencies/currencies.h"
#include "data/dm.h"
#include "engine/beforecommit.h"
#include "engine/condition.h"
#include "payments/bookedpayments.h"
#include "payments/dtmplatnosc.h"
#include "payments/typeddocuments.h"
#include "settlements/settling.h"

static TdtmPlatnosc &payments()
{
    return dataModule<TdtmPlatnosc>();
}

static CashCurrency currencyOf(int key)
{
    return key == 0 || key == DM().zlotyId() ? CashCurrency{DM().zlotyId()}
                                             : CashCurrency{key, dataModule<TdtmWaluty>().unitOf(key)};
}

CashItem cashCurrencies(const CashReport &report, int settlement, Currency rate)
{
    const CashCurrency currency = currencyOf(report.currency);
    return {.rate = rate,
            .report = currency,
            .settlement = settlement == 0 ? currency : currencyOf(settlement),
            .zloty = DM().zlotyId()};
}

PayingItem payingItem(const Dataset &item, const CashReport &report)
{
    return {.id = item["@I"].asInteger(),
            .contractor = item["@IKontrah"].asInteger(),
            .number = item["NumerKp"].asString().left(25), // as long as "KP" of a payment
            .date = item["Data"].asDate(),
            .form = report.form(),
            .money = cashCurrencies(report, item["@IWalutaR"].asInteger(), item["Kurs"].asCurrency())};
}

/// The instalment as the item pays it.
static Payment paidBy(const InstalmentToPay &instalment, Payment payment)
{
    const auto &[item, id, amount, pln] = instalment;
    const bool byHand = payment.isPaid();
    payment.before = payment.paid;
    if (byHand) {
        if (item.money.paysZlotyFromForeign())
            payment.booking.inReport = item.money.exchange().fromPln(payment.paid.amount.pln);
    } else {
        const CashAmounts paid =
            changeCashAmount({}, CashTyped::Foreign, amount.isZero() ? payment.toPay.foreign : amount, item.money);
        payment.paid.amount = {pln.isZero() ? paid.paid.pln : pln, paid.paid.foreign};
        payment.paid.rate = {item.money.rate, payment.rate.unit};
        payment.booking.inReport = paid.inReport;
    }
    payment.paid.date = item.date;
    payment.paid.number = item.number;
    payment.paid.form = item.form;
    payment.cashItem = item.id;
    return payment;
}

static bool isOpenBeside(const Payment &row, const Payment &instalment)
{
    return row.isOpen() && row.id != instalment.id && row.side == instalment.side
        && row.currency == instalment.currency;
}

Currency askedFor(const Payments &rows, const Payment &instalment, Currency paid)
{
    Currency asked = instalment.toPay.foreign;
    if (paid > asked)
        for (const Payment &row : rows)
            if (isOpenBeside(row, instalment))
                asked += row.toPay.foreign;
    return asked;
}

/// The oldest instalments first. What none asks for is an advance.
static Settlement settled(const Payments &rows, qint64 payment)
{
    Settlement now = settlePayment(rows, payment);
    while (now.advance) {
        const Payment surplus = *now.advance;
        const Payment *oldest = nullptr;
        for (const Payment &row : now.payments)
            if (isOpenBeside(row, surplus) && (!oldest || row.due < oldest->due))
                oldest = &row;
        if (!oldest)
            break;
        now = associatePayment(now.payments, oldest->id, surplus);
    }
    return now;
}

static Settlement paid(const InstalmentToPay &instalment, Payments rows)
{
    const PayingItem &item = instalment.item;
    const int payment = instalment.payment;
    const auto row = std::ranges::find(rows, payment, &Payment::id);
    if (row == rows.end() || row->isBooked())
        refuseBookedPayment(payment);
    if ((row->currency == 0 ? item.money.zloty : row->currency) != item.money.settlement.key)
        throw Error("Ta płatność jest w innej walucie niż rozrachunki tej pozycji raportu.");
    *row = paidBy(instalment, *row);
    const Currency asked = askedFor(rows, *row, row->paid.amount.foreign);
    settlementQuestion(row->paid.amount.foreign, asked, {}, item.money); // refuses some surpluses
    return settled(rows, payment);
}

void payInstalments(const std::vector<InstalmentToPay> &instalments)
{
    const QList<int> ids = mapped(instalments, &InstalmentToPay::payment);
    refuseDocumentsTypedElsewhere(ids);
    std::vector<TdtmPlatnosc::DocumentChange> changes;
    for (const PayingDocument &document : payments().documentsOf(ids))
        changes.push_back({document, [&instalment = instalments[changes.size()]](const Payments &rows) {
                               return paid(instalment, rows);
                           }});
    payments().ChangePayments(changes);
}

void payInstalments(const PayingItem &item, const QList<int> &payments)
{
    std::vector<InstalmentToPay> instalments;
    for (const int payment : payments)
        instalments.push_back({item, payment});
    payInstalments(instalments);
}

int addPayment(const PayingItem &item, int side, Currency amount, const QString &text)
{
    const CashAmounts paid = changeCashAmount({}, CashTyped::Foreign, amount, item.money);
    return insertRow("PLATNOSC",
                     {{"@IKP", item.id},
                      {"@IKontrah", item.contractor == 0 ? QVariant() : item.contractor},
                      {"Rodzaj", side},
                      {"Paid", QVariant::fromValue(paid.paid.pln)},
                      {"PaidWaluta", QVariant::fromValue(paid.paid.foreign)},
                      {"PaidWalutaKP", paid.inReport.isZero() ? QVariant() : QVariant::fromValue(paid.inReport)},
                      {"@IWalutaToPay", item.money.settlement.key},
                      {"Kurs", QVariant::fromValue(item.money.rate)},
                      {"Data", item.date},
                      {"KP", item.number},
                      {"@IForma", item.form == 0 ? QVariant() : item.form},
                      {"Nr_faktury", text},
                      {"@Nr_faktury", text}});
}

/// One without a document is gone.
static void releaseTogether(const QList<int> &chosen)
{
    const std::vector<PayingDocument> documents = payments().documentsOf(chosen);
    QList<int> free, others;
    std::vector<TdtmPlatnosc::DocumentChange> changes;
    for (const int payment : chosen) {
        const PayingDocument &document = documents[size_t(free.size() + others.size())];
        (document.id == 0 ? free : others) << payment;
        if (document.id != 0)
            changes.push_back({document, [payment](const Payments &rows) -> Settlement {
                                   return {takeBackPayment(rows, payment), {}};
                               }});
    }
    const auto among = [](const QList<int> &payments) { return keyCondition(R"("@I")", payments); };
    if (const auto [condition, values] = among(free); !free.isEmpty())
        database().exec(R"(DELETE FROM firm."PLATNOSC" WHERE )" + condition, values);
    if (const auto [condition, values] = among(others); !others.isEmpty())
        for (const auto &[payment] :
             rowsOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IKomp"<>0 AND )" + condition, values))
            if (payments().paymentAt(payment).compensation != 0) // set off in the program that it came from
                payments().takeBackCompensation(payment);
    payments().ChangePayments(changes);
}

static void release(const QList<int> &chosen)
{
    constexpr qsizetype atOnce = 200; // what is known of more doesn't stay at hand
    Transaction together(database(), database().firmFolder());
    for (qsizetype first = 0; first < chosen.size(); first += atOnce)
        releaseTogether(chosen.mid(first, atOnce));
    together.commit();
}

void releasePayment(int payment)
{
    release({payment});
}

// --- Money of a statement

/// `?2` is the zł. What was paid for a document in another currency, and taken off it, is no money for others.
static const QString ofItemAlone = R"("@IKP"=?1 AND coalesce("@IDoc",0)=0 AND coalesce("@IDocPZ",0)=0
                                      AND coalesce("@IDocT",0)=0 AND coalesce("@IDoc1",0)=0
                                      AND coalesce("@IWalutaToPay",?2) IN (0,?2) AND NOT )"
    + paysInterestNote(R"("PLATNOSC")");

UnassignedMoney unassignedMoney(const PayingItem &item, int side)
{
    UnassignedMoney money{.side = side};
    for (const Row &row : storedRows("PLATNOSC", ofItemAlone, {item.id, item.money.zloty})) {
        const Currency amount = row["Paid"].asCurrency();
        money.amount += row["Rodzaj"].asInteger() == side ? amount : -amount;
    }
    return money;
}

/// Brings it to `left`.
static void storeUnassigned(const PayingItem &item, int side, Currency left)
{
    Currency more = left - unassignedMoney(item, side).amount;
    const int to = more > 0 ? side : 1 - side; // the side that grows, where the other one has nothing to give
    more = more.abs();
    QList<Row> rows = storedRows("PLATNOSC", ofItemAlone + R"( ORDER BY "@I")", {item.id, item.money.zloty});
    const auto hasText = [](const Row &row) { return !row["Nr_faktury"].asString().isEmpty(); };
    std::ranges::stable_partition(rows, std::not_fn(hasText));
    const auto write = [](const Row &row, Currency amount) {
        if (amount.isZero())
            database().exec(R"(DELETE FROM firm."PLATNOSC" WHERE "@I"=?1)", {row["@I"].value()});
        else
            updateRow("PLATNOSC", row["@I"].asInteger(),
                      {{"Paid", QVariant::fromValue(amount)}, {"PaidWaluta", QVariant::fromValue(amount)}});
    };
    for (const Row &row : rows) {
        const Currency amount = row["Paid"].asCurrency();
        if (row["Rodzaj"].asInteger() == to || amount <= 0 || (to == side && hasText(row)))
            continue;
        const Currency taken = std::min(amount, more);
        if (!taken.isZero())
            write(row, amount - taken);
        more -= taken;
    }
    if (more.isZero())
        return;
    const auto same =
        std::ranges::find_if(rows, [&](const Row &row) { return row["Rodzaj"].asInteger() == to && !hasText(row); });
    if (same != rows.end())
        return write(*same, (*same)["Paid"].asCurrency() + more);
    PayingItem inZloty = item;
    inZloty.money = {.report = item.money.report, .settlement = item.money.report, .zloty = item.money.zloty};
    addPayment(inZloty, to, more, {});
}

Currency balanceOf(const PayingItem &item)
{
    return std::get<0>(rowsOf<Currency>(
        R"(SELECT coalesce(sum(CASE WHEN coalesce("Rodzaj",0)=0 THEN "Paid" ELSE -"Paid" END),0) FROM firm."PLATNOSC"
           WHERE "@IKP"=?1)",
        {item.id})[0]);
}

void assignMoney(const PayingItem &item, const UnassignedMoney &money, Payments instalments)
{
    // Corrections first: they pay for the rest. Then what is known to be paid.
    std::ranges::stable_sort(instalments, {}, [&](const Payment &instalment) {
        return std::pair(instalment.side == money.side, !instalment.isPaid());
    });
    Transaction together(database(), database().firmFolder());
    const ExchangeRate exchange = item.money.exchange();
    Currency left = money.amount;
    std::vector<InstalmentToPay> planned;
    for (const Payment &instalment : instalments) {
        const bool isCorrection = instalment.side != money.side;
        const DualAmount paid = instalment.isPaid() ? instalment.paid.amount
            : isCorrection ? DualAmount{exchange.toPln(instalment.toPay.foreign), instalment.toPay.foreign}
            : left > 0     ? paidWithZloty(instalment.toPay.foreign, left, item.money)
                           : DualAmount();
        if (paid.foreign <= 0)
            continue;
        planned.push_back({item, int(instalment.id), paid.foreign, paid.pln});
        left += isCorrection ? paid.pln : -paid.pln;
    }
    storeUnassigned(item, money.side, left); // before surpluses come as advances
    payInstalments(planned);
    together.commit();
}

QList<int> paymentsOf(int item)
{
    return listOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" WHERE "@IKP"=?1 ORDER BY "@I")", {item});
}

/// In the order of the items. Those of an item that is still there stay: its deletion was taken back.
static QList<int> paymentsLeftBy(const QList<int> &items)
{
    const auto [condition, values] = keyCondition(R"("@IKP")", items);
    QHash<int, QList<int>> left;
    for (const auto &[item, payment] :
         rowsOf<int, int>(R"(SELECT "@IKP","@I" FROM firm."PLATNOSC" WHERE )" + condition
                              + R"( AND "@IKP" NOT IN (SELECT i."@I" FROM firm."KP" i) ORDER BY "@I")",
                          values))
        left[item] << payment;
    QList<int> payments;
    for (const int item : items)
        payments << left.take(item);
    return payments;
}

void releasePayments(int item)
{
    static std::weak_ptr<QList<int>> current;
    auto items = current.lock();
    if (!items) {
        current = items = std::make_shared<QList<int>>();
        beforeCommit(database(), [items] { release(paymentsLeftBy(std::exchange(*items, {}))); });
    }
    *items << item;
}

void settleTyped(int payment)
{
    const PayingDocument document = payments().documentOf(payment);
    if (document.id == 0)
        return;
    refuseDocumentsTypedElsewhere({payment});
    payments().ChangePayments(document, [payment](const Payments &rows) { return settled(rows, payment); });
    payments().paymentsWritten({document});
}

/// The amounts of a payment at the item's rate; none for zł, or for what was taken off a document, where the item
/// settles another currency.
static std::optional<CashAmounts> amountsAtRate(const Payment &payment, CashItem money)
{
    const int currency = payment.currency == 0 ? money.zloty : payment.currency;
    const CashAmounts amounts{payment.paid.amount, payment.booking.inReport};
    if (currency == money.settlement.key)
        return changeCashRate(amounts, money);
    if (currency != money.report.key || currency == money.zloty)
        return {};
    money.settlement = money.report;
    CashAmounts inReport = changeCashRate(amounts, money);
    inReport.inReport = inReport.paid.foreign;
    return inReport;
}

void updatePayments(const PayingItem &item, bool newRate)
{
    const auto update = [&](Payment &payment) {
        if (!newRate) {
            payment.paid.number = item.number;
            payment.paid.date = item.date;
            return;
        }
        const auto paid = amountsAtRate(payment, item.money);
        if (!paid)
            return;
        payment.paid.amount = paid->paid;
        payment.booking.inReport = paid->inReport;
        payment.paid.rate.rate = item.money.rate;
        payment.exchangeDifference = exchangeDifferenceOf(payment);
    };
    Transaction together(database(), database().firmFolder());
    std::vector<TdtmPlatnosc::DocumentChange> changes; // together: what isn't true any more is told once
    for (const int id : paymentsOf(item.id)) {
        PayingDocument document = payments().documentOf(id);
        if (document.id == 0) { // it stands alone
            document.id = id;
            document.column = "@I";
            updateRow("PLATNOSC", id, {{"@IKontrah", item.contractor == 0 ? QVariant() : item.contractor}});
        }
        changes.push_back({document, [&update, id](Payments rows) -> Settlement {
                               update(*std::ranges::find(rows, id, &Payment::id));
                               return {rows, {}};
                           }});
    }
    payments().ChangePayments(changes);
    together.commit();
}

ColumnValues turnoverColumns(const PayingItem &item)
{
    return turnoverColumns(item.money, storedRows("PLATNOSC", R"("@IKP"=?1)", {item.id}));
}

ColumnValues turnoverColumns(const CashItem &money, const QList<Row> &payments)
{
    std::vector<CashRow> rows;
    for (const Row &row : payments) {
        const Currency foreign = row["PaidWaluta"].asCurrency(), other = row["PaidWalutaKP"].asCurrency();
        const bool isOfReport = other.isZero() || row["@IWalutaToPay"].asInteger() == money.report.key;
        const Currency inReport = isOfReport ? foreign : other;
        rows.push_back({row["Rodzaj"].asInteger(), {{row["Paid"].asCurrency(), inReport}, inReport}});
    }
    const CashTurnover turnover = itemTurnover(rows, money);
    return {{"Obrot_WN", QVariant::fromValue(turnover.received.pln)},
            {"Obrot_MA", QVariant::fromValue(turnover.paid.pln)},
            {"Obrot_WN_waluta", QVariant::fromValue(turnover.received.foreign)},
            {"Obrot_MA_waluta", QVariant::fromValue(turnover.paid.foreign)},
            {"Liczba_pozycji", int(rows.size())}};
}
