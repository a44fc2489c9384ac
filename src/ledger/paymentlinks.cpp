// What the payments of an entry are linked to: items of cash and bank reports, and payments of other documents that
// they were set off against.

#include "core/progress.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "ledger/dtmksiega.h"

/// An item that is still being typed isn't there, either, but listed. Both ends of a link are rows that others may have
/// deleted meanwhile. Nothing is locked while there is nothing to do.
void TdtmKsiega::CheckPaymentLinks()
{
    static const std::pair<QString, QString> deadLinks[]{
        {"@IKP", R"("@IKP">0 AND NOT EXISTS (SELECT 1 FROM firm."KP" AS "k" WHERE "k"."@I"="p"."@IKP")
                    AND NOT EXISTS (SELECT 1 FROM firm.lidvar_typed WHERE master='KP' AND id="p"."@IKP"))"},
        {"@IKomp", R"("@IKomp">0 AND NOT EXISTS (SELECT 1 FROM firm."PLATNOSC" AS "o"
                                                 WHERE "o"."@I"="p"."@IKomp" AND "o"."@IKomp"="p"."@I"))"}};
    const int entry = tblKsiega["@I"].asInteger();
    QList<std::pair<int, QString>> dead;
    for (const auto &[column, isDead] : deadLinks)
        for (const auto &[payment] :
             rowsOf<int>(R"(SELECT "@I" FROM firm."PLATNOSC" AS "p" WHERE "@IDoc"=?1 AND )" + isDead, {entry}))
            dead.emplaceBack(payment, column);
    if (dead.isEmpty())
        return;
    Transaction together(database(), database().firmFolder());
    for (const auto &[payment, column] : dead)
        if (column == "@IKomp")
            payments().TakeBackCompensation(payment); // nobody paid it
        else
            UpdateRow("PLATNOSC", payment, {{column, QVariant()}});
    RefreshPaymentSummary(entry);
    together.commit();
    refreshDetails();
}

/// The turnover of a report counts it, or the other document is paid with it.
void TdtmKsiega::refuseWhenBooked(const QString &refusal) const
{
    if (!database()
             .value(R"(SELECT 1 FROM firm."PLATNOSC" AS "p" WHERE "@IDoc"=?1
                       AND (("@IKP">0 AND (EXISTS (SELECT 1 FROM firm."KP" AS "k" WHERE "k"."@I"="p"."@IKP")
                                           OR EXISTS (SELECT 1 FROM firm.lidvar_typed
                                                      WHERE master='KP' AND id="p"."@IKP")))
                            OR EXISTS (SELECT 1 FROM firm."PLATNOSC" AS "o" WHERE "o"."@I"="p"."@IKomp"
                                       AND "o"."@IKomp"="p"."@I" AND coalesce("o"."@IDoc",0)<>"p"."@IDoc")) LIMIT 1)",
                    {tblKsiega["@I"].value()})
             .isNull())
        throw Error(refusal);
}

void TdtmKsiega::CreateMissingInstalments()
{
    const auto entries = database().select(
        R"(SELECT "@I" FROM firm."KSIEGA" AS "k" WHERE "Data wpisu">?1 AND "Data wpisu" BETWEEN ?2 AND ?3
           AND EXISTS (SELECT 1 FROM firm."KSIEGPOZ" AS "p" WHERE "p"."@IKsiega"="k"."@I")
           AND NOT EXISTS (SELECT 1 FROM firm."PLATNOSC" AS "p" WHERE "p"."@IDoc"="k"."@I") ORDER BY "Data wpisu")",
        {std::max(session().dates().generalClose, QDate(1900, 1, 1)), WorkingPeriodBegin(), WorkingPeriodEnd()});
    Progress progress(1, int(entries.size()), "Naprawa danych", "Płatności wpisów");
    constexpr qsizetype together = 100; // entries: each write waits for the disk, and others wait for it
    for (qsizetype done = 0; done < entries.size() && !progress.broken();) {
        Transaction some(database(), database().firmFolder());
        for (const qsizetype end = std::min(done + together, entries.size()); done < end; ++done)
            storeSettled(entries[done][0].toInt());
        some.commit();
        progress.setPosition(int(done));
    }
    tblKsiega.refresh();
    refreshDetails();
}
