#include "checks/internaldocuments.h"

#include "base/formats.h"
#include "core/condmessages.h"
#include "core/messages.h"
#include "core/requiredvalues.h"
#include "core/typedrows.h"
#include "data/codes.h"

PitDebtDocuments PitDebtDocumentsOfEntry(int entry)
{
    PitDebtDocuments documents;
    const auto entries = rowsOf<EntryKind, int, QString, QDate>(
        R"(SELECT "Rodzaj","@KorektaDoI","Nr dowodu","Data wpisu" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry});
    if (entries.empty())
        return documents;
    const auto &[kind, corrects, number, entered] = entries.front();
    if (!isPurchase(kind))
        return documents;
    documents.number = number;
    documents.entered = entered;
    for (const auto &[document, day, from, to, id] : rowsOf<QString, QDate, QDate, QDate, int>(
             R"(SELECT DISTINCT "d"."Nr dowodu","d"."Data","d"."DataOd","d"."DataDo","d"."@I"
                              FROM firm."DWPOZ" AS "p" JOIN firm."DOWWEW" AS "d" ON "d"."@I"="p"."@IDW"
                              WHERE "p"."@IKsiegaPitDebt" IN (?1,?2) ORDER BY "d"."Data")",
             {entry, corrects > 0 ? corrects : entry})) {
        documents.list += "\r- nr " + document + " z " + formatDate(day) + " za okres od " + formatDate(from) + " do "
            + formatDate(to);
        documents.last = day;
    }
    return documents;
}

void askAboutPitDebts(int entry)
{
    const PitDebtDocuments documents = PitDebtDocumentsOfEntry(entry);
    if (!documents.list.isEmpty())
        GoOnOnlyIfConfirmed(
            "Ten wpis jest już ujęty na dowodach wewnętrznych \"Złe długi - korekta kosztów\":" + documents.list
            + "\r\rModyfikacja lub usunięcie takiego wpisu może spowodować, że wymienione dowody wewnętrzne przestaną "
              "zawierać prawidłowe kwoty. Kontynuować?");
}

void tellOfPaidPitDebt(int entry, const QString &payment, QDate paidOn)
{
    const PitDebtDocuments debts = PitDebtDocumentsOfEntry(entry);
    if (debts.list.isEmpty())
        return;
    const QString text = payment + " dotyczy faktury nr " + debts.number + " zaksięgowanej w dniu "
        + formatDate(debts.entered)
        + ", która została już ujęta na dowodach wewnętrznych \"Złe długi - korekta kosztów\":" + debts.list + "\r\r";
    if (paidOn > debts.last)
        WarningMsg(text
                   + "Pamiętaj, aby na koniec miesiąca utworzyć dowód wewnętrzny \"Złe długi - korekta kosztów\", "
                     "który dokona odpowiedniej korekty kosztów w związku z tą płatnością.");
    else if (ShowCondWarning(590,
                             text
                                 + "Data płatności jest wcześniejsza od daty ww. dowodów, co może spowodować, że "
                                   "przestaną one zawierać prawidłowe kwoty. Kontynuować?",
                             CondKind::Question)
             != Answer::Yes)
        throw AbortError();
}
