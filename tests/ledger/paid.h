#pragma once

#include "payments/dtmplatnosc.h"

/// Types into the current entry that its instalment was paid on 20 March.
inline void typePaid(int amount)
{
    QzTable &payment = dataModule<TdtmPlatnosc>().tblPlatnosc;
    payment.edit();
    payment["Paid"] = amount;
    payment["Data"] = QDate(2014, 3, 20);
    payment.post();
}
