#pragma once

#include "ledger/dtmksiega.h"
#include "period.h"

/// A user types a sale on the last day of the year, and stores it.
inline void storeSale()
{
    static int number = 0;
    auto &ledger = dataModule<TdtmKsiega>();
    for (QzTable *table : ledger.tables())
        table->EnsureOpen();
    ledger.tblKsiega.append();
    ledger.tblKsiega["Rodzaj"] = int(EntryKind::Sale);
    ledger.tblKsiega["Data wpisu"] = QDate(lastYear, 12, 31);
    ledger.tblKsiega["Nr dowodu"] = QString("FV %1/S").arg(++number);
    ledger.tblKsgPoz.append();
    ledger.tblKsgPoz["Netto"] = 100;
    ledger.tblKsgPoz.post();
    ledger.tblKsiega.post();
}
