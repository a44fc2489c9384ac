#include "settlements/notepayments.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "payments/bookedpayments.h"
#include "settlements/items.h"

/// What payments stand for already.
static Currency receivedFor(const Dataset &note)
{
    return std::get<0>(rowsOf<Currency>("SELECT coalesce(sum(" + paymentSql(R"("p")").paid
                                            + R"(),0) FROM firm."PLATNOSC" AS "p" WHERE "p"."@INotaOds"=?1 AND )"
                                            + paysInterestNote(R"("p")"),
                                        {note["@I"].value()})
                           .front());
}

int chooseNotePayment(const Dataset &note)
{
    const Currency paid = note["Zaplacono"].asCurrency();
    const int contractor = note["@IKontrah"].asInteger();
    if (paid <= 0 || contractor == 0)
        return 0;
    const Currency received = receivedFor(note), missing = received > paid ? paid : paid - received;
    SettlementItems found = readSettlements(
        R"("p"."@IKontrah"=?1 AND coalesce("p"."@IDoc",0)=0 AND coalesce("p"."Rodzaj",0)=0)", {contractor});
    const int currency = note["@IWaluta"].isNull() ? DM().zlotyId() : note["@IWaluta"].asInteger();
    std::erase_if(found, [&](const SettlementItem &payment) {
        return payment.currency != currency || payment.paid.foreign != missing;
    });
    if (found.empty())
        return 0;
    const auto onThatDay = std::ranges::find(found, note["Data zaplaty"].asDate(), &SettlementItem::paidOn);
    const SettlementItem &payment = onThatDay == found.end() ? found.front() : *onThatDay;
    return userAgrees("W rozrachunkach tego kontrahenta jest wpłata " + formatAmount(missing) + " z dnia "
                      + formatDate(payment.paidOn)
                      + ", która nie należy do żadnego dokumentu. Czy to zapłata tej noty odsetkowej?")
        ? payment.id
        : 0;
}

void storeNotePayment(const Dataset &note, int payment)
{
    if (receivedFor(note) > note["Zaplacono"].asCurrency())
        database().exec(R"(UPDATE firm."PLATNOSC" SET "@INotaOds"=NULL WHERE "@INotaOds"=?1 AND )"
                            + paysInterestNote(R"("PLATNOSC")"),
                        {note["@I"].value()});
    if (payment != 0)
        database().exec(R"(UPDATE firm."PLATNOSC" SET "@INotaOds"=?2 WHERE "@I"=?1 AND coalesce("@IDoc",0)=0)",
                        {payment, note["@I"].value()});
}
