#include "contractors/bookedpayments.h"

#include "base/formats.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include <algorithm>

namespace {

QString named(const QString &number, QDate date)
{
    return (number.isEmpty() ? QString() : "nr " + number + ' ') + "z dnia " + formatDate(date);
}

/// The internal document that counted a payment, or should have: it has the differences of its day, and no other will.
QString documentOfDifference(int document, QDate day)
{
    const auto row = document != 0
        ? rowOf<QString, QDate>(R"(SELECT "Nr dowodu","Data" FROM firm."DOWWEW" WHERE "@I"=?1)", {document})
        : rowOf<QString, QDate>(R"(SELECT "Nr dowodu","Data" FROM firm."DOWWEW"
                                   WHERE "Rodzaj"=4 AND "DataOd"<=?1 AND "DataDo">=?1 ORDER BY "@I")",
                                {day});
    return row ? named(std::get<0>(*row), std::get<1>(*row)) : QString();
}

QString differenceToldBy(const Payment &before, const Payment &now)
{
    const int counted = before.booking.differences != 0 ? before.booking.differences : now.booking.differences;
    if (before.exchangeDifference == now.exchangeDifference || (counted == 0 && now.exchangeDifference.isZero()))
        return {};
    return documentOfDifference(counted, now.paid.date);
}

QString noteToldBy(const Payment &before, const Payment &now)
{
    const auto interest = [](const Payment &p) { return std::tuple(p.toPay, p.due, p.paid.amount, p.paid.date); };
    const Payment::Booking &booking = before.booking;
    if (!booking.interestNote.isValid() || interest(before) == interest(now))
        return {};
    const auto number = rowOf<QString>(R"(SELECT "Numer" FROM firm."PISMA" WHERE "@I"=?1)", {booking.noteLetter});
    return named(number ? std::get<0>(*number) : QString(), booking.interestNote);
}

void tell(QStringList documents, const QString &text)
{
    documents.removeAll({});
    documents.removeDuplicates();
    if (!documents.isEmpty())
        WarningMsg(text.arg(documents.join(", ")));
}

} // namespace

void tellWhatIsBooked(const Payments &before, const Payments &now)
{
    static const Payment none;
    const auto sameIn = [](const Payments &payments, const Payment &payment) -> const Payment & {
        const auto same = std::ranges::find(payments, payment.id, &Payment::id);
        return same == payments.end() ? none : *same;
    };
    QStringList differences, notes;
    for (const Payment &payment : before) {
        differences << differenceToldBy(payment, sameIn(now, payment));
        notes << noteToldBy(payment, sameIn(now, payment));
    }
    for (const Payment &payment : now)
        if (&sameIn(before, payment) == &none)
            differences << differenceToldBy(none, payment);
    tell(differences,
         "Różnica kursowa tej zapłaty nie zgadza się z dowodem wewnętrznym %1. Żeby to poprawić, usuń ten dowód i "
         "wystaw go ponownie.");
    tell(
        notes,
        "Odsetki od tej zapłaty są już w nocie odsetkowej %1. Jeśli mają być inne, usuń tę notę i wystaw ją ponownie.");
}
