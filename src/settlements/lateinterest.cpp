#include "settlements/lateinterest.h"

#include "base/formats.h"
#include "contractors/dtmplatnosc.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "data/dm.h"
#include "settlements/letters.h"

static InterestAskedLater *current = nullptr;

std::function<void(int)> &writeInterestNote()
{
    static std::function<void(int)> write;
    return write;
}

static void askAboutNote(int document, const QList<int> &payments)
{
    if (!DM().CurrentFirmValue("WindykacjaWlaczona").toBool())
        return;
    const InterestRules rules = dataModule<TdtmPlatnosc>().InterestRulesOf(InterestKind::Statutory);
    Currency interest;
    int days = 0;
    bool isLate = false;
    QString number;
    for (const SettlementItem &item : readSettlements(R"("p"."@IDoc"=?1)", {document})) {
        const Currency ofItem = CalcLateInterest(rules, item.toPay.pln, item.due, item.paidOn);
        if (!mayHaveNote(item) || ofItem.isZero())
            continue;
        interest += ofItem;
        days = std::max(days, DaysLate(item.due, item.paidOn, rules.freeDays));
        isLate |= payments.contains(item.id) || payments.contains(0);
        number = item.number;
    }
    if (!isLate || interest < Currency::fromDouble(DM().CurrentFirmValue("MinOdsetki").toDouble()))
        return;
    if (confirmed(QString("Dokument %1 zapłacono %2 dni po terminie. Odsetki: %3 zł. Wystawić notę odsetkową?")
                      .arg(number, QString::number(days), formatAmount(interest)))
        && writeInterestNote())
        writeInterestNote()(document);
}

void CheckOdsetki(int document, int payment)
{
    if (document == 0)
        return;
    if (!current)
        return askAboutNote(document, {payment});
    auto &stored = current->m_stored;
    const auto known = std::ranges::find(stored, document, &InterestAskedLater::Stored::document);
    if (known == stored.end())
        stored << InterestAskedLater::Stored{document, {payment}};
    else
        known->payments << payment;
}

void CheckOdsetki(const QList<int> &payments)
{
    const InterestAskedLater together;
    for (const int payment : payments)
        CheckOdsetki(database().value(R"(SELECT "@IDoc" FROM firm."PLATNOSC" WHERE "@I"=?1)", {payment}).toInt(),
                     payment);
}

InterestAskedLater::InterestAskedLater() : m_before(std::exchange(current, this))
{
}

InterestAskedLater::~InterestAskedLater()
{
    current = m_before;
    for (const auto &[document, payments] : m_stored)
        try {
            if (current)
                for (const int payment : payments)
                    CheckOdsetki(document, payment);
            else
                askAboutNote(document, payments);
        } catch (const Error &error) {
            ErrorMsg(reasonOf(error));
        }
}
