#include "ledger/advances.h"

#include "base/formats.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "ledger/columns.h"

/// The final invoice has the whole amount as revenue, or as cost: so an advance stands in the VAT register alone.
static void warnOfAdvanceInLedger(const QzTable &advance)
{
    const Currency revenue = advance["Przychod"].asCurrency(), cost = advance["Rozchod"].asCurrency();
    if (advance["@IZalKoncowa"].asInteger() == 0 || (revenue.isZero() && cost.isZero()))
        return;
    const bool sale = !revenue.isZero();
    WarningMsg("Faktura zaliczkowa nr " + advance["Nr dowodu"].asString() + " jest już w "
               + (sale ? "przychodach" : "kosztach") + " (" + formatAmount(sale ? revenue : cost)
               + " zł). Jeśli faktura końcowa też ma tę kwotę w " + (sale ? "przychodach" : "kosztach")
               + ", liczy się ona podwójnie: zmień wtedy w fakturze zaliczkowej kolumnę na \""
               + LedgerColumnName(sale ? salesRegisterColumn : purchaseRegisterColumn) + "\".");
}

void bindAdvances(QzTable &advances)
{
    advances.SetOutTableName("ZALICZKI");
    advances.setFilterLayer("view", "[Zaliczka]=True");
    advances.BeforeDeleteConfirmation = false;
    advances["@IZalKoncowa"].onChange += [&advances](const Field &) { // a choice is all that is to be stored
        if (advances.Silent())
            return;
        PostWithFieldCheck(advances);
        warnOfAdvanceInLedger(advances);
    };
    advances.on.beforeInsert += [] { throw Error("W tym oknie nie można dopisywać nowych dowodów."); };
}

void releaseAdvances(const CurrentEntry &entry)
{
    if (!entry.isCorrected() || !(entry.differs("@IKontrah") || entry.differs("Zaliczka")))
        return;
    SetFieldIfChanged(entry.tblKsiega["@IZalKoncowa"], 0);
    database().exec(R"(UPDATE firm."KSIEGA" SET "@IZalKoncowa"=NULL WHERE "@IZalKoncowa"=?1)", {entry.id()});
}
