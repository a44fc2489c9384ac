#pragma once

#include "payments/payments.h"
#include <span>

// How a cash item pays instalments. Settling a row of another amount and taking it back are in payments/payments.h.

struct CashCurrency {
    int key = 0;
    int unit = 1; ///< of the quotation, 100 for HUF
};

/// The currencies of a cash item and its rate ("Kurs"). Its report is kept in one currency, the documents that it pays
/// may be in another.
struct CashItem {
    Currency rate = 1;
    CashCurrency report;
    CashCurrency settlement;
    int zloty = 0; ///< the key of the zł

    /// A foreign report that pays documents in zł: only there the rate is that of the report's currency.
    bool paysZlotyFromForeign() const { return report.key != settlement.key && settlement.key == zloty; }
    const CashCurrency &ofRate() const { return paysZlotyFromForeign() ? report : settlement; }
    ExchangeRate exchange() const { return {rate, ofRate().unit}; }
};

struct CashAmounts {
    DualAmount paid; ///< "Paid", "PaidWaluta"
    Currency inReport; ///< "PaidWalutaKP", only of a foreign report that pays zł

    bool operator==(const CashAmounts &) const = default;
};

enum class CashTyped { Zloty, Foreign, InReport };

/// The amounts after one of them was typed, and after the item got another rate: then the amount in the currency of the
/// document stands. Without a rate the others stay as they are.
CashAmounts changeCashAmount(CashAmounts amounts, CashTyped which, Currency amount, const CashItem &item);
CashAmounts changeCashRate(CashAmounts amounts, const CashItem &item);

/// What `pln`, received or paid in a report in zł, pays of an instalment that asks for `asked`. A rate has four places:
/// what it can't tell apart is the same amount.
DualAmount paidWithZloty(Currency asked, Currency pln, const CashItem &item);

/// "ToPayKurs" of a row. Missing, it is 1, or an error in a firm that works with currencies.
Currency PaymentRowRate(Currency toPayRate, bool currenciesOn);

/// What to ask the user when an amount is not the one that the instalment asks for; "" when it is. `code` is the row's
/// currency, "" in a firm without currencies. Throws for a surplus that would need a second currency.
QString settlementQuestion(Currency paid, Currency toPay, const QString &code, const CashItem &item);

struct CashRow {
    int side = 0;
    CashAmounts amounts;
};

/// "Obrot_WN", "Obrot_MA" and the same in the report's currency.
struct CashTurnover {
    DualAmount received, paid;

    bool operator==(const CashTurnover &) const = default;
};

CashTurnover itemTurnover(std::span<const CashRow> rows, const CashItem &item);
