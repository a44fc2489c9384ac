#include "settlements/notepayments.h"

#include "base/formats.h"
#include "contractors/bookedpayments.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "settlements/letters.h"

static int knownCurrency(int currency)
{
    return currency == 0 ? DM().ZlotyId() : currency;
}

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
    std::erase_if(found, [&, currency = knownCurrency(note["@IWaluta"].asInteger())](const SettlementItem &payment) {
        return payment.currency != currency || payment.paid.foreign != missing;
    });
    if (found.empty())
        return 0;
    const auto onThatDay = std::ranges::find(found, note["Data zaplaty"].asDate(), &SettlementItem::paidOn);
    const SettlementItem &payment = onThatDay == found.end() ? found.front() : *onThatDay;
    return ConfirmMsg("W rozrachunkach tego kontrahenta jest wpłata " + formatAmount(missing) + " z dnia "
                          + formatDate(payment.paidOn)
                          + ", która nie należy do żadnego dokumentu. Czy to zapłata tej noty odsetkowej?",
                      Buttons::YesNo, Answer::Yes)
            == Answer::Yes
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

void askAboutNotePayments(const SettlementItems &free)
{
    for (const SettlementItem &item : free)
        for (const auto &[number, day, currency, interest, paid] : rowsOf<QString, QDate, int, Currency, Currency>(
                 R"(SELECT "Numer","Data","@IWaluta","Odsetki","Zaplacono" FROM firm."PISMA"
                    WHERE "@IKontrah"=?1 AND "Rodzaj"=?2 ORDER BY "Data","@I")",
                 {item.contractor, int(LetterKind::InterestNote)}))
            if (item.side == 0 && knownCurrency(currency) == item.currency && interest - paid == item.paid.foreign)
                return GoOnOnlyIfConfirmed(
                    "Wpłata " + formatAmount(item.paid.foreign) + " z dnia " + formatDate(item.paidOn)
                    + " jest równa odsetkom z niezapłaconej noty odsetkowej nr " + number + " z dnia " + formatDate(day)
                    + ". Jeżeli to jej zapłata, odpowiedz \"Nie\" i wpisz ją w oknie Pisma do kontrahentów. Skojarzyć "
                      "tę wpłatę z dokumentami?");
}

std::map<int, QVariantList> NotesPaidBy::now(int item)
{
    std::map<int, QVariantList> notes;
    for (
        const QVariantList &row : database().select(
            R"(SELECT "p"."@INotaOds","p"."@IKontrah","p"."Data","p"."Paid","p"."PaidWaluta" FROM firm."PLATNOSC" AS "p"
                WHERE "p"."@IKP"=?1 AND )"
                + paysInterestNote(R"("p")") + R"( ORDER BY "p"."@I")",
            {item}))
        notes[row[0].toInt()] += row.mid(1);
    return notes;
}

void NotesPaidBy::tellWhatChanged() const
{
    const std::map<int, QVariantList> after = now(m_item);
    QStringList numbers;
    for (const auto &[note, payment] : m_before)
        if (const auto same = after.find(note); same == after.end() || same->second != payment)
            numbers << database().value(R"(SELECT "Numer" FROM firm."PISMA" WHERE "@I"=?1)", {note}).toString();
    if (!numbers.isEmpty())
        WarningMsg("Tą wpłatą zapłacono notę odsetkową nr " + numbers.join(", ")
                   + ". Popraw jej zapłatę w oknie Pisma do kontrahentów.");
}
