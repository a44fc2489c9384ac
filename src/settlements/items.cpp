/*
 * Reads payment rows together with their ledger entries as settlement items and tells what each
 * adds to a balance on a given day. The readers by payment, document or contractor all build a
 * condition for one query, which fills in the entry's data where there is one. Amounts are kept in
 * złoty and in the currency of the row, and for złoty rows both are the same.
 */
#include "settlements/items.h"

#include "core/typedrows.h"
#include "data/dm.h"
#include "payments/bookedpayments.h"
#include "payments/payments.h"
#include "settlements/lateinterest.h"

DualAmount SettlementItem::balance(QDate day) const
{
    // A missing date counts as past, because an empty QDate sorts before any real one.
    const bool asked = !isFree() && !(issued > day);
    const bool settled = !paid.isZero() && !(paidOn > day);
    DualAmount amount = asked ? toPay : DualAmount();
    // On side 0, 100 asked and 120 paid give -20, and 100 paid gives 0. Before the document's
    // issue the whole 120 is owed back, so the balance is -120. Side 1 turns the signs round.
    if (settled) // without the difference that another rate makes
        amount = asked ? -partOf(paid, paid.foreign - toPay.foreign) : -paid;
    return side == 0 ? amount : -amount;
}

SettlementItem SettlementItem::refund() const
{
    // An invoice to the contractor of 100 paid with 120 becomes 20 to be paid by the firm, due
    // since the payment. Its balance is then -20, as that of the original. This holds for an item
    // that isOverpaid().
    SettlementItem refund = *this;
    refund.side = 1 - side;
    refund.toPay = partOf(paid, paid.foreign - toPay.foreign);
    refund.due = paidOn;
    refund.paid = {};
    refund.paidOn = {};
    return refund;
}

PaymentSql paymentSql(const QString &alias)
{
    const auto column = [&](const char *name) { return alias + QString(R"(."%1")").arg(name); };
    const QString zloty = QString::number(DM().zlotyId());
    // An empty currency and 0 both mean złoty, and then the złoty columns give the amount.
    const QString currency = "coalesce(nullif(" + column("@IWalutaToPay") + ",0)," + zloty + ')';
    const auto amount = [&](const char *pln, const char *foreign) {
        return "CASE WHEN " + currency + '=' + zloty + " THEN " + column(pln) + " ELSE " + column(foreign) + " END";
    };
    return {currency, amount("ToPay", "ToPayWaluta"), amount("Paid", "PaidWaluta")};
}

SettlementItems readSettlements(const QString &condition, const QVariantList &values)
{
    const PaymentSql sql = paymentSql(R"("p")");
    SettlementItems items;
    // The names, the types and the selected columns match by position, so a new column has to go
    // into all three at the same place. The condition stands in brackets, so that an OR in it
    // can't get round the exclusion of payments for interest notes.
    for (const auto &[id, document, contractor, number, issued, side, toPay, due, paid, paidOn, setOff, cashItem, noted,
                      currency, toPayForeign, paidForeign, inMoney] :
         rowsOf<int, int, int, QString, QDate, int, Currency, QDate, Currency, QDate, int, int, QDate, int, Currency,
                Currency, Currency>(
             R"(SELECT "p"."@I",coalesce("p"."@IDoc",0),coalesce("k"."@IKontrah","p"."@IKontrah"),
                       coalesce("k"."Nr dowodu","p"."Nr_faktury","p"."KP"),coalesce("k"."Data wystawienia","p"."DataW"),
                       "p"."Rodzaj","p"."ToPay","p"."Termin","p"."Paid","p"."Data",
                       CASE WHEN "p"."@IDoc">0 THEN "p"."@IKomp" END,"p"."@IKP","p"."Data wyst.noty ods.",)"
                 + QStringList{sql.currency, sql.toPay, sql.paid, paidInMoneySql(R"("p")")}.join(',') + R"(
                FROM firm."PLATNOSC" AS "p" LEFT JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc" WHERE ()"
                 + condition + ") AND NOT " + paysInterestNote(R"("p")") + R"( ORDER BY "p"."Termin","p"."@I")",
             values))
        items.push_back({.id = id,
                         .document = document,
                         .contractor = contractor,
                         .number = number,
                         .issued = issued,
                         .side = side,
                         .currency = currency,
                         .toPay = {toPay, toPayForeign},
                         .due = due,
                         .paid = {paid, paidForeign},
                         .paidOn = paidOn,
                         .inMoney = inMoney,
                         .setOff = setOff,
                         .booked = cashItem > 0,
                         .hasNote = !noted.isNull()});
    return items;
}

static SettlementItems among(const char *column, const QList<int> &keys)
{
    // An empty list would make "IN ()", so it is answered without a query. The rows come by due
    // date, not in the order of the keys, and a key without a row is left out.
    if (keys.isEmpty())
        return {};
    const QStringList texts = mapped(keys, [](int key) { return QString::number(key); });
    return readSettlements(QString(R"("p"."%1" IN (%2))").arg(column, texts.join(',')));
}

SettlementItems itemsOf(const QList<int> &payments)
{
    return among("@I", payments);
}

SettlementItems itemsOfDocuments(const QList<int> &entries)
{
    return among("@IDoc", entries);
}

SettlementItems settlementsOf(const QList<int> &contractors)
{
    return among("@IKontrah", contractors);
}
