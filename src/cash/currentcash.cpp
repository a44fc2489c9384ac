#include "cash/currentcash.h"

#include "core/exceptions.h"
#include "core/fieldhelpers.h"
#include "core/typedrows.h"

CashReport CurrentCash::report() const
{
    return tblKasa.active() && !tblKasa.isEmpty() ? cashReport(currentRow(tblKasa)) : CashReport();
}

PayingItem CurrentCash::item() const
{
    return payingItem(tblKP, report());
}

bool CurrentCash::isRateKnown() const
{
    const CashItem money = item().money;
    return money.rate > 0 || (money.report.key == money.zloty && money.settlement.key == money.zloty);
}

bool CurrentCash::hasDocuments() const
{
    return hasRows(R"(firm."PLATNOSC" WHERE "@IKP"=?1 AND ("@IDoc">0 OR "@IDocPZ">0 OR "@IDocT">0 OR "@IDoc1">0))",
                   {tblKP["@I"].value()});
}

bool CurrentCash::isFromStatement() const
{
    return tblKP["@F7"].asInteger() == ReadFromStatement;
}

void CurrentCash::showStored() const
{
    if (tblKP.isEditing() || tblKasa.isEditing())
        return;
    for (QzTable *table : {&tblKasa, &tblKP, &tblKPPoz})
        if (table->active() && !table->isEditing())
            showErrors([table] { table->refresh(); });
}
