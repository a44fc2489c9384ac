#pragma once

#include "payments/payments.h"
#include <algorithm>

/// Pays an instalment by hand. `paid` counts in its currency, the zł follow from the rate.
inline Settlement payInstalment(Payments payments, qint64 id, Currency paid, const ExchangeRate &rate, QDate date,
                                int form)
{
    const auto payment = std::ranges::find(payments, id, &Payment::id);
    if (payment != payments.end()) {
        payment->before = payment->paid;
        payment->paid = {{rate.toPln(paid), paid}, rate, date, form};
    }
    return settlePayment(payments, id);
}
