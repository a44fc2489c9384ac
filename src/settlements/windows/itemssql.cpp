#include "settlements/windows/itemssql.h"

#include "core/session.h"
#include "settlements/items.h"
#include "settlements/letters.h"
#include "settlements/windows/itemswindow.h"

static const char unpaid[] = R"(coalesce(A."Paid",0)=0 AND A."@IDoc">0)";

/// Whether a payment without a document waits for none: its contractor is the owner, an office or a bank, who neither
/// buys nor sells. One who has documents all the same may have paid them.
static QString waitsForNone()
{
    return R"((coalesce(A."@IKontrah",0) IN (SELECT C."@I" FROM )" + sqlNameOf("KONTRAH")
        + R"( C WHERE C."Inny"=1 AND coalesce(C."Odbiorca",0)=0 AND coalesce(C."Dostawca",0)=0)
AND NOT EXISTS (SELECT 1 FROM firm."PLATNOSC" D WHERE D."@IKontrah"=A."@IKontrah" AND D."@IDoc">0)))";
}

QString rangeCondition(int range)
{
    switch (range) {
    case ItemsWindow::Paid:
        return R"(coalesce(A."Paid",0)<>0)";
    case ItemsWindow::Unpaid:
        return unpaid;
    case ItemsWindow::Overdue:
        return QString(unpaid) + R"( AND A."Termin"<:Today)";
    default: // Unsettled
        return R"(((coalesce(A."@IDoc",0)=0 AND NOT )" + waitsForNone()
            + R"() OR (coalesce(A."@IKP",0)=0 AND coalesce(A."@IKomp",0)=0)))";
    }
}

BalanceSql balanceSql(bool onlyPaid)
{
    const PaymentSql payment = paymentSql("A");
    if (onlyPaid)
        return {R"(A."Rodzaj")", payment.paid};
    // What was paid and isn't asked for stands on the other side.
    return {R"(CASE WHEN A."@IDoc">0 AND coalesce(A."Paid",0)=0 THEN A."Rodzaj" ELSE 1-A."Rodzaj" END)",
            QString(R"(CASE WHEN coalesce(A."@IDoc",0)=0 THEN %2 WHEN A."Paid"<>0 THEN %2-coalesce(%1,0) ELSE %1 END)")
                .arg(payment.toPay, payment.paid)};
}

QString marksSql(const Choices &sides)
{
    QString marks = R"(CASE WHEN coalesce(A."Rodzaj",0)=0 THEN '%1' ELSE '%2' END AS "Strona",
CASE WHEN A."@IKP">0 OR A."@IKomp">0 THEN 'X' END AS "K",
CASE WHEN A."Data wyst.noty ods." IS NOT NULL THEN %3 END AS "O")";
    // No letter is about what was paid in time, and most was: then the document needn't be read.
    const char mayBeLate[] = R"((coalesce(A."Paid",0)=0 OR A."Data" IS NULL OR A."Data">A."Termin"))";
    marks = marks.arg(sides[0].name, sides[1].name, interestNoteMarkSql(R"(D."Odsetki")", R"(D."Zaplacono")"));
    for (const auto &[mark, column] :
         {std::pair{"P", "Data wyst.przypomn."}, {"W", "Data wyst.wezwania"}, {"N", "Data prot.nieściąg.koszty"}}) {
        const QString sent = QString(R"((SELECT E."%1" FROM firm."KSIEGA" E WHERE E."@I"=A."@IDoc"))").arg(column);
        marks += QString(R"(,
CASE WHEN coalesce(A."Rodzaj",0)=0 AND %1 AND %2 THEN '%3' END AS "%3")")
                     .arg(mayBeLate, isAboutSql(sent, "A"), mark);
    }
    return marks;
}
