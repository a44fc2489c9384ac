#include "settlements/items.h"

#include "core/opendatabase.h"

DualAmount SettlementItem::balance(QDate day) const
{
    const bool asked = !isFree() && !(issued > day);
    const bool settled = !paid.isZero() && !(paidOn > day);
    const DualAmount amount = asked == settled ? DualAmount() : asked ? toPay : -paid;
    return side == 0 ? amount : -amount;
}

SettlementItems readSettlements(const QString &condition, const QVariantList &values)
{
    const auto money = [](const QVariant &value) { return Currency::fromDouble(value.toDouble()); };
    SettlementItems items;
    for (const QVariantList &row : database().select(
             R"(SELECT "p"."@I",coalesce("p"."@IDoc",0),coalesce("k"."@IKontrah","p"."@IKontrah"),
                       coalesce("k"."Nr dowodu","p"."Nr_faktury"),coalesce("k"."Data wystawienia","p"."DataW"),
                       "p"."Rodzaj","p"."@IWalutaToPay","p"."ToPay","p"."ToPayWaluta","p"."Termin","p"."Paid",
                       "p"."PaidWaluta","p"."Data","p"."@IKomp","p"."@IKP","p"."Data wyst.noty ods."
                FROM firm."PLATNOSC" AS "p" LEFT JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc" WHERE )"
                 + condition + R"( ORDER BY "p"."Termin","p"."@I")",
             values))
        items.push_back({.id = row[0].toInt(),
                         .document = row[1].toInt(),
                         .contractor = row[2].toInt(),
                         .number = row[3].toString(),
                         .issued = row[4].toDate(),
                         .side = row[5].toInt(),
                         .currency = row[6].toInt(),
                         .toPay = {money(row[7]), money(row[8])},
                         .due = row[9].toDate(),
                         .paid = {money(row[10]), money(row[11])},
                         .paidOn = row[12].toDate(),
                         .setOff = row[13].toInt(),
                         .booked = row[14].toInt() > 0,
                         .hasNote = !row[15].isNull()});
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
