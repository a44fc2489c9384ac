#include "vat/openadvances.h"

#include "base/formats.h"
#include "core/typedrows.h"
#include "data/codes.h"
#include "ledger/advances.h"

QStringList AdvancesBesideInvoices(const DeclarationPeriod &period)
{
    QStringList advances;
    for (const auto &[advance, invoice, contractor] : rowsOf<QString, QString, QString>(
             QString(R"(SELECT a."Nr dowodu",f."Nr dowodu",c."Skrot"
                        FROM firm."KSIEGA" AS a JOIN firm."KSIEGA" AS f ON f."@I"=%1
                        JOIN %2 AS c ON c."@I"=a."@IKontrah"
                        WHERE %3 AND a."Data wpisu"<=?2
                        ORDER BY a."Data wpisu",a."@I")")
                 .arg(possibleFinalInvoice("?1", "?2", false), sqlNameOf("KONTRAH"), isOpenAdvance("a")),
             {period.from(), period.to()}))
        advances << advance + " (" + contractor + "), potem " + invoice;
    return advances;
}

QStringList PaymentsBesideWaitingVat(const DeclarationPeriod &period)
{
    QStringList payments;
    for (const auto &[name, paid] :
         rowsOf<QString, Currency>(R"(SELECT c."Skrot",sum(p."Paid") FROM firm."PLATNOSC" AS p JOIN )"
                                       + sqlNameOf("KONTRAH") + R"( AS c ON c."@I"=p."@IKontrah"
                WHERE coalesce(p."@IDoc",0)=0 AND coalesce(p."@IKomp",0)=0 AND p."Paid">0
                  AND p."Data"<=?2
                  AND EXISTS(SELECT 1 FROM firm."KSIEGA" AS k JOIN firm."KSIEGVAT" AS v ON v."@IKsiega"=k."@I"
                             WHERE k."@IKontrah"=p."@IKontrah" AND k."Data wpisu"<=?2 AND v."Vat">0
                               AND (p."Data">=?1 OR k."Data wpisu"<=p."Data")
                               AND (v."Data Vat" IS NULL OR v."Data Vat">?2) AND (v."Rodzaj"=1)=(p."Rodzaj"=0))
                GROUP BY c."@I",c."Skrot" ORDER BY c."Skrot")",
                                   {period.from(), period.to()}))
        payments << name + ' ' + formatMoney(paid);
    return payments;
}
