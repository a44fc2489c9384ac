#include "entries/advances.h"

#include "core/opendatabase.h"
#include "core/qztable.h"
#include "core/typedrows.h"

void bindAdvances(QzTable &advances)
{
    advances.setOutTableName("ZALICZKI");
    advances.setFilterLayer("view", "[Zaliczka]=True");
    advances.BeforeDeleteConfirmation = false;
    advances["@IZalKoncowa"].onChange += [&advances](const Field &) { // a choice is all that is to be stored
        if (!advances.Silent())
            PostWithFieldCheck(advances);
    };
    advances.inside.beforeWrite += [&advances] {
        if (const int invoice = advances["@IZalKoncowa"].asInteger();
            invoice > 0 && !hasRows(R"(firm."KSIEGA" WHERE "@I"=?1)", {invoice}))
            throw Error("Inny użytkownik usunął tymczasem tę fakturę końcową.");
    };
    advances.on.beforeInsert += [] { throw Error("W tym oknie nie można dopisywać nowych dowodów."); };
}

QString isOpenAdvance(const QString &entry, const QString &ledger)
{
    const QString isOpen = R"(%1."Zaliczka"<>0 AND coalesce(%1."@IZalKoncowa",0)=0)";
    return '(' + isOpen.arg(entry)
        + QString(R"( AND coalesce((SELECT abs(sum(coalesce("o"."@PB",0)-coalesce("o"."@RB",0))) FROM %2 AS "o"
                                    WHERE "o"."@IKontrah"=%1."@IKontrah" AND "o"."Rodzaj"=%1."Rodzaj" AND %3),1)
                      >0.001))")
              .arg(entry, ledger, isOpen.arg(R"("o")"));
}

void openAdvancesOf(int deletedInvoice)
{
    database().exec(R"(UPDATE firm."KSIEGA" SET "@IZalKoncowa"=NULL WHERE "@IZalKoncowa">0 AND "@IZalKoncowa"=?1)",
                    {deletedInvoice});
}
