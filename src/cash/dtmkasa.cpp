#include "cash/dtmkasa.h"

#include "data/documentkinds.h"
#include "ledger/dtmksiega.h"

TdtmKasa::TdtmKasa() : DataModule("dtmKasa")
{
    bindDefinitions(tblKasy,
                    {7,
                     "Kasa",
                     {{"", "Raporty kasowe", "RK/#/RRRR", 751},
                      {"KP", "Dowody wpłaty KP", "KP/#/RRRR", 750},
                      {"KW", "Dowody wypłaty KW", "KW/#/RRRR", 750}},
                     true});
    dataModule<TdtmKsiega>(); // whose documents follow their payments
    tblKasa.ownDetails(tblKP, "@IKB");
    reports.bind();
    items.bind();
    documents.bind();
}

void TdtmKasa::open()
{
    for (QzTable *table : tables())
        table->EnsureOpen();
}
