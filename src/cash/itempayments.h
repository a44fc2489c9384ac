#pragma once

#include "cash/report.h"
#include "cash/settlement.h"
#include "core/detailrows.h"
#include "payments/payments.h"

/// "@F7" of an item that was read from a statement: its amount is the bank's.
inline constexpr int ReadFromStatement = 253;

/// A cash item as the payments know it that it makes.
struct PayingItem {
    int id = 0;
    int contractor = 0;
    QString number; ///< "KP" of its payments
    QDate date;
    int form = 0; ///< of its cash desk; "Przelew" in a bank report
    CashItem money;
};
PayingItem payingItem(const Dataset &item, const CashReport &report); ///< a row of KP
/// The currencies of an item; `settlement` 0 is that of its report.
CashItem cashCurrencies(const CashReport &report, int settlement, Currency rate);

// What an item does to payments. All of it changes what their documents have left to pay, in one transaction with it.
// None of it asks anything.

/// Pays instalments of whatever documents. `amount` counts in its currency, which is the item's settlement currency; 0
/// is all that is asked for. A part leaves the rest open, a surplus becomes an advance of the item. A payment that was
/// entered by hand keeps its amount and only gets the item. `pln`: what came in zł, where it isn't what the rate says.
struct InstalmentToPay {
    PayingItem item;
    int payment = 0;
    Currency amount, pln;
};
void payInstalments(const std::vector<InstalmentToPay> &instalments);
void payInstalments(const PayingItem &item, const QList<int> &payments); ///< all that they ask for
/// Money that no document asked for. Answers the key of its payment.
int addPayment(const PayingItem &item, int side, Currency amount, const QString &text);
/// What an item in zł received or paid without telling for which document.
struct UnassignedMoney {
    int side = 0;
    Currency amount; ///< in zł; below 0 its documents have more than there is
};
UnassignedMoney unassignedMoney(const PayingItem &item, int side);
Currency balanceOf(const PayingItem &item); ///< in zł: above 0 it received more than it paid
/// Pays instalments with it, as far as it goes. What is left of it stays without a document; rows to which the user
/// gave a text are taken last, and get nothing back.
void assignMoney(const PayingItem &item, const UnassignedMoney &money, Payments instalments);

/// What is asked for where such an amount comes for an instalment: more than it asks for pays the open ones of its
/// document, too.
Currency askedFor(const Payments &rows, const Payment &instalment, Currency paid);

QList<int> paymentsOf(int item); ///< their keys
/// The payment is again what it was before the item; one without a document is gone.
void releasePayment(int payment);
/// All of an item that goes, at the end of the open transaction: together with those of others that go in it.
void releasePayments(int item);
void settleTyped(int payment); ///< after its paid amount was written: the rest or surplus becomes a payment of its own

/// Its payments take number, date and contractor from the item or, while it is typed, their amounts in zł at `newRate`.
void updatePayments(const PayingItem &item, bool newRate);
/// What follows for the item: turnovers and count, as columns of KP.
ColumnValues turnoverColumns(const PayingItem &item);
ColumnValues turnoverColumns(const CashItem &money, const QList<Row> &payments); ///< the same, of its rows of PLATNOSC
