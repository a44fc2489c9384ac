#include "payments/typeddocuments.h"

#include "core/typedrows.h"
#include "engine/condition.h"
#include "engine/othercomputers.h"
#include "payments/dtmplatnosc.h"

/// What somebody typed whose program ended stands in the books until it is taken back.
static void refuseCutOff(const QList<int> &entries)
{
    const auto [condition, values] = keyCondition(R"("@I")", entries);
    const auto left = rowOf<QString>(R"(SELECT "Nr dowodu" FROM firm."KSIEGA" WHERE "@I" IN
                                        (SELECT entry FROM firm.lidvar_corrected) AND )"
                                         + condition + R"( ORDER BY "@I")",
                                     values);
    if (left)
        throw Error("Program innego użytkownika zakończył się w trakcie poprawiania dokumentu " + std::get<0>(*left)
                    + ", więc jego kwoty mogą być nieprawidłowe.\r\rOtwórz ten dokument w księdze do poprawiania "
                      "(F6), żeby przywrócić dane sprzed zmian, a potem spróbuj ponownie.");
}

void RefuseTypedDocuments(const QList<int> &entries)
{
    refuseTypedRows(database(), database().firmFolder(), "KSIEGA", entries);
    refuseCutOff(entries);
}

void RefuseDocumentsTypedElsewhere(const QList<int> &payments)
{
    const auto *typed = dynamic_cast<const QzTable *>(dataModule<TdtmPlatnosc>().tblPlatnosc.master());
    const int own = typed && typed->isEditing() ? (*typed)["@I"].asInteger() : 0;
    const auto [condition, values] = keyCondition(R"("@I")", payments);
    QList<int> others;
    for (const auto &[entry] :
         rowsOf<int>(R"(SELECT DISTINCT "@IDoc" FROM firm."PLATNOSC" WHERE "@IDoc">0 AND )" + condition, values))
        if (entry != own)
            others << entry;
    if (!others.isEmpty())
        RefuseTypedDocuments(others);
}

void RefuseBookedPayment(int payment)
{
    if (const auto item = rowOf<int>(R"(SELECT "@IKP" FROM firm."PLATNOSC" WHERE "@I"=?1 AND "@IKP">0)", {payment}))
        refuseTypedRows(database(), database().firmFolder(), "KP", {std::get<0>(*item)});
    throw Error("Ta płatność jest już zaksięgowana w raporcie kasowym lub bankowym albo skompensowana z "
                "płatnością do innego dokumentu.");
}
