#include "settlements/items.h"

#include "core/opendatabase.h"
#include "data/dm.h"

DualAmount SettlementItem::balance(QDate day) const
{
    const bool asked = !isFree() && !(issued > day);
    const bool settled = !paid.isZero() && !(paidOn > day);
    const DualAmount amount = asked == settled ? DualAmount() : asked ? toPay : -paid;
    return side == 0 ? amount : -amount;
}

PaymentSql paymentSql(const QString &alias)
{
    const auto column = [&](const char *name) { return alias + QString(R"(."%1")").arg(name); };
    const QString zloty = QString::number(DM().ZlotyId());
    const QString currency = "coalesce(nullif(" + column("@IWalutaToPay") + ",0)," + zloty + ')';
    const auto amount = [&](const char *pln, const char *foreign) {
        return "CASE WHEN " + currency + '=' + zloty + " THEN " + column(pln) + " ELSE " + column(foreign) + " END";
    };
    return {currency, amount("ToPay", "ToPayWaluta"), amount("Paid", "PaidWaluta")};
}

SettlementItems readSettlements(const QString &condition, const QVariantList &values)
{
    const auto money = [](const QVariant &value) { return Currency::fromDouble(value.toDouble()); };
    const PaymentSql sql = paymentSql(R"("p")");
    SettlementItems items;
    for (const QVariantList &row : database().select(
             R"(SELECT "p"."@I",coalesce("p"."@IDoc",0),coalesce("k"."@IKontrah","p"."@IKontrah"),
                       coalesce("k"."Nr dowodu","p"."Nr_faktury","p"."KP"),coalesce("k"."Data wystawienia","p"."DataW"),
                       "p"."Rodzaj","p"."ToPay","p"."Termin","p"."Paid","p"."Data","p"."@IKomp","p"."@IKP",
                       "p"."Data wyst.noty ods.",)"
                 + QStringList{sql.currency, sql.toPay, sql.paid}.join(',') + R"(
                FROM firm."PLATNOSC" AS "p" LEFT JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc" WHERE )"
                 + condition + R"( ORDER BY "p"."Termin","p"."@I")",
             values))
        items.push_back({.id = row[0].toInt(),
                         .document = row[1].toInt(),
                         .contractor = row[2].toInt(),
                         .number = row[3].toString(),
                         .issued = row[4].toDate(),
                         .side = row[5].toInt(),
                         .currency = row[13].toInt(),
                         .toPay = {money(row[6]), money(row[14])},
                         .due = row[7].toDate(),
                         .paid = {money(row[8]), money(row[15])},
                         .paidOn = row[9].toDate(),
                         .setOff = row[10].toInt(),
                         .booked = row[11].toInt() > 0,
                         .hasNote = !row[12].isNull()});
    return items;
}

static SettlementItems among(const char *column, const QList<int> &keys)
{
    QStringList texts;
    for (const int key : keys)
        texts << QString::number(key);
    return readSettlements(QString(R"("p"."%1" IN (%2))").arg(column, texts.join(',')));
}

SettlementItems itemsOf(const QList<int> &payments)
{
    return among("@I", payments);
}

SettlementItems settlementsOf(const QList<int> &contractors)
{
    return among("@IKontrah", contractors);
}
