#include "payments/bookedpayments.h"

#include "data/codes.h"

const QString DifferenceDay = R"((CASE WHEN "k"."Data wpisu">"p"."Data" THEN "k"."Data wpisu" ELSE "p"."Data" END))";

const QString BookedDifference =
    R"((CASE WHEN "p"."Rodzaj"=1 THEN -1 ELSE 1 END*("p"."RoznicaKurs"-coalesce(round("p"."RoznicaKurs"
        *(SELECT sum("v"."Vat") FROM firm."KSIEGPOZ" AS "v" JOIN firm."KSIEGA" AS "e" ON "e"."@I"="v"."@IKsiega"
          WHERE "v"."@IKsiega"="p"."@IDoc" AND "e"."VatInPLN"=0 AND ("e"."Rodzaj"=)"
    + QString::number(int(EntryKind::Sale)) + R"( OR ("e"."Rodzaj"=)" + QString::number(int(EntryKind::Purchase))
    + R"( AND "v"."Cel"=)" + QString::number(int(Purpose::So)) + R"()))
        /nullif((SELECT sum("g"."Brutto") FROM firm."KSIEGPOZ" AS "g" WHERE "g"."@IKsiega"="p"."@IDoc"),0),2),0))))";

QString purposeIn(const QString &notes)
{
    static const QString mark = "Operacja: ";
    constexpr int longest = 100;
    return notes.startsWith(mark) ? notes.section('\n', 0, 0).mid(mark.size()).trimmed().left(longest) : QString();
}
