#include "settlements/items.h"

#include "core/opendatabase.h"

DualAmount SettlementItem::balance() const
{
    const DualAmount amount = isFree() ? -paid : isOpen() ? toPay : DualAmount();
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

SettlementItems settlementsOf(const QList<int> &contractors)
{
    QStringList keys;
    for (const int contractor : contractors)
        keys << QString::number(contractor);
    return readSettlements(R"("p"."@IKontrah" IN ()" + keys.join(',') + ')');
}
