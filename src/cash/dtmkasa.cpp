#include "cash/dtmkasa.h"

#include "cash/bookable.h"
#include "contractors/dtmplatnosc.h"
#include "core/exceptions.h"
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
    tblKasa.OwnDetails(tblKP, "@IKB");
    bindReports();
    bindItems();
    bindPayments();
    bindLedger();
}

/// What is typed as paid in its document may stand in a report already.
void TdtmKasa::bindLedger()
{
    QzTable &typed = dataModule<TdtmPlatnosc>().tblPlatnosc, &entries = dataModule<TdtmKsiega>().tblKsiega;
    typed.on.afterPost += [this, &typed] {
        if (!typed["Paid"].asCurrency().isZero() && typed["@IKP"].asInteger() == 0 && typed["@IKomp"].asInteger() == 0)
            m_paidByHand << typed["@I"].asInteger();
    };
    entries.on.afterCancel += [this] { m_paidByHand.clear(); };
    entries.on.afterPost += [this] {
        if (const QList<int> paid = std::exchange(m_paidByHand, {}); !paid.isEmpty()) // the entry is stored
            showErrors([&] { JoinTypedPayments(paid); });
    };
}

void TdtmKasa::open()
{
    for (QzTable *table : tables())
        table->EnsureOpen();
}

void TdtmKasa::ShowStored()
{
    if (tblKP.isEditing() || tblKasa.isEditing())
        return;
    for (QzTable *table : {&tblKasa, &tblKP, &tblKPPoz})
        if (table->active() && !table->isEditing())
            showErrors([table] { table->refresh(); });
}
