#include "payments/bookedpayments.h"

#include "base/formats.h"
#include "core/detailrows.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include <algorithm>
#include <map>

const QString DifferenceDay = R"((CASE WHEN "k"."Data wpisu">"p"."Data" THEN "k"."Data wpisu" ELSE "p"."Data" END))";

const QString BookedDifference =
    R"((CASE WHEN "p"."Rodzaj"=1 THEN -1 ELSE 1 END*("p"."RoznicaKurs"-coalesce(round("p"."RoznicaKurs"
        *(SELECT sum("v"."Vat") FROM firm."KSIEGPOZ" AS "v" JOIN firm."KSIEGA" AS "e" ON "e"."@I"="v"."@IKsiega"
          WHERE "v"."@IKsiega"="p"."@IDoc" AND "e"."VatInPLN"=0 AND ("e"."Rodzaj"=)"
    + QString::number(int(EntryKind::Sale)) + R"( OR ("e"."Rodzaj"=)" + QString::number(int(EntryKind::Purchase))
    + R"( AND "v"."Cel"=)" + QString::number(int(Purpose::So)) + R"()))
        /nullif((SELECT sum("g"."Brutto") FROM firm."KSIEGPOZ" AS "g" WHERE "g"."@IKsiega"="p"."@IDoc"),0),2),0))))";

namespace {

QString named(const QString &number, QDate date)
{
    return (number.isEmpty() ? QString() : "nr " + number + ' ') + "z dnia " + formatDate(date);
}

QString documentWhere(const QString &condition, const QVariantList &values)
{
    const auto row = rowOf<QString, QDate>(
        R"(SELECT "Nr dowodu","Data" FROM firm."DOWWEW" WHERE )" + condition + R"( ORDER BY "@I")", values);
    return row ? named(std::get<0>(*row), std::get<1>(*row)) : QString();
}

/// What the document tells beyond the differences of its payments; 0 also after one was changed there and back.
Currency toldBeyond(int document)
{
    const auto sums = rowOf<Currency, Currency>(R"(SELECT "d"."Kwota",(SELECT sum)" + BookedDifference
                                                    + R"( FROM firm."PLATNOSC" AS "p"
                                                         WHERE "p"."@IRozniceKursDW"="d"."@I")
                                                    FROM firm."DOWWEW" AS "d" WHERE "d"."@I"=?1)",
                                                {document});
    return sums ? std::get<0>(*sums) - std::get<1>(*sums) : Currency();
}

/// Payments that were taken back and are made again as they were belong to the document that still tells of them.
bool takesBack(int document)
{
    Currency sum;
    QList<int> payments;
    for (const auto &[payment, difference] : rowsOf<int, Currency>(
             R"(SELECT "p"."@I",)" + BookedDifference + R"( FROM firm."DOWWEW" AS "d" JOIN firm."PLATNOSC" AS "p"
                  ON coalesce("p"."@IRozniceKursDW",0)=0
                JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                WHERE "d"."@I"=?1 AND coalesce("p"."RoznicaKurs",0)<>0 AND )"
                 + DifferenceDay + R"( BETWEEN "d"."DataOd" AND "d"."DataDo")",
             {document})) {
        sum += difference;
        payments << payment;
    }
    if (sum != toldBeyond(document))
        return false;
    for (const int payment : payments)
        UpdateRow("PLATNOSC", payment, {{"@IRozniceKursDW", document}});
    return true;
}

/// The stored day of the payment's document; invalid for what belongs to none.
QDate documentEntered(const Payment &payment)
{
    return database()
        .value(R"(SELECT "k"."Data wpisu" FROM firm."PLATNOSC" AS "p" JOIN firm."KSIEGA" AS "k" ON "k"."@I"="p"."@IDoc"
                  WHERE "p"."@I"=?1)",
               {payment.id})
        .toDate();
}

/// A day whose differences are in an internal document already gets no other one.
QString documentWithout(QDate day)
{
    const QString ofThatDay = R"("Rodzaj"=4 AND "DataOd"<=?1 AND "DataDo">=?1)";
    for (const auto &[document] : rowsOf<int>(R"(SELECT "@I" FROM firm."DOWWEW" WHERE )" + ofThatDay, {day}))
        if (takesBack(document))
            return {};
    return documentWhere(ofThatDay, {day});
}

/// Those that are to be made anew.
QStringList differencesToldBy(const Payment &before, const Payment &now)
{
    const int counted = before.booking.differences != 0 ? before.booking.differences : now.booking.differences;
    const bool isOther = before.exchangeDifference != now.exchangeDifference;
    const QDate day = std::max(now.paid.date, documentEntered(now));
    const bool isMoved = !now.exchangeDifference.isZero() && before.paid.date != now.paid.date;
    if (counted == 0)
        return !now.exchangeDifference.isZero() && (isOther || isMoved) ? QStringList(documentWithout(day))
                                                                        : QStringList();
    const QString left =
        isMoved ? documentWhere(R"("@I"=?1 AND ("DataOd">?2 OR "DataDo"<?2))", {counted, day}) : QString();
    if (!left.isEmpty()) // from one month into another
        return {left, documentWhere(R"("Rodzaj"=4 AND "DataOd"<=?1 AND "DataDo">=?1)", {day})};
    return isOther && !toldBeyond(counted).isZero() ? QStringList(documentWhere(R"("@I"=?1)", {counted}))
                                                    : QStringList();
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

Currency paidByFirm(const Payments &payments)
{
    Currency sum;
    for (const Payment &payment : payments)
        if (payment.side == 1)
            sum += payment.paid.amount.pln;
    return sum;
}

/// The documents that correct the costs of purchases for as long as they are unpaid: of those that are unpaid again.
QStringList costsCorrectedBy(const std::vector<PaymentsChange> &changes)
{
    std::map<int, Currency> takenBack; ///< by entry
    for (const auto &[before, now, entry] : changes)
        if (entry != 0)
            takenBack[entry] += paidByFirm(before) - paidByFirm(now);
    QStringList documents;
    for (const auto &[entry, amount] : takenBack)
        if (amount > 0)
            for (const auto &[number, date] : rowsOf<QString, QDate>(
                     R"(SELECT "Nr dowodu","Data" FROM firm."DOWWEW" WHERE "@I" IN
                        (SELECT "@IDW" FROM firm."DWPOZ" WHERE "@IKsiegaPitDebt"=?1) ORDER BY "Data","@I")",
                     {entry}))
                documents << named(number, date);
    return documents;
}

void tell(QStringList documents, const QString &ofOne, const QString &ofSeveral)
{
    documents.removeAll({});
    documents.removeDuplicates();
    if (!documents.isEmpty())
        WarningMsg((documents.size() == 1 ? ofOne : ofSeveral).arg(documents.join(", ")));
}

void tellOfDifferences(const QStringList &documents)
{
    tell(documents,
         "Różnica kursowa tej zapłaty nie zgadza się z dowodem wewnętrznym %1. Żeby to poprawić, usuń ten dowód i "
         "wystaw go ponownie.",
         "Różnice kursowe tych zapłat nie zgadzają się z dowodami wewnętrznymi: %1. Żeby to poprawić, usuń te dowody i "
         "wystaw je ponownie.");
}

} // namespace

QString purposeIn(const QString &notes)
{
    static const QString mark = "Operacja: ";
    constexpr int longest = 100;
    return notes.startsWith(mark) ? notes.section('\n', 0, 0).mid(mark.size()).trimmed().left(longest) : QString();
}

void tellWhatIsBooked(const std::vector<PaymentsChange> &changes)
{
    static const Payment none;
    const auto sameIn = [](const Payments &payments, const Payment &payment) -> const Payment & {
        const auto same = std::ranges::find(payments, payment.id, &Payment::id);
        return same == payments.end() ? none : *same;
    };
    QStringList differences, notes;
    for (const auto &[before, now, entry] : changes) {
        for (const Payment &payment : before) {
            differences << differencesToldBy(payment, sameIn(now, payment));
            notes << noteToldBy(payment, sameIn(now, payment));
        }
        for (const Payment &payment : now)
            if (&sameIn(before, payment) == &none)
                differences << differencesToldBy(none, payment);
    }
    tellOfDifferences(differences);
    tell(notes,
         "Odsetki od tej zapłaty są już w nocie odsetkowej %1. Jeśli mają być inne, usuń tę notę i wystaw ją "
         "ponownie.",
         "Odsetki od tych zapłat są już w notach odsetkowych: %1. Jeśli mają być inne, usuń te noty i wystaw je "
         "ponownie.");
    const QString next = " Pamiętaj, aby na koniec miesiąca utworzyć następny taki dowód, który dokona odpowiedniej "
                         "korekty kosztów.";
    tell(costsCorrectedBy(changes),
         "Zakup, którego zapłata została cofnięta, jest ujęty na dowodzie wewnętrznym \"Złe długi - korekta kosztów\" "
         "%1."
             + next,
         "Zakup, którego zapłata została cofnięta, jest ujęty na dowodach wewnętrznych \"Złe długi - korekta "
         "kosztów\": %1."
             + next);
}
