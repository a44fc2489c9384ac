#pragma once

#include "base/exchange.h"
#include <QDate>
#include <vector>

/// A row of PLATNOSC with what its document says of it: an instalment, open or paid, or a payment that no document
/// asked for.
struct SettlementItem {
    int id = 0;
    int document = 0; ///< ledger entry; 0: none asked for it
    int contractor = 0;
    QString number; ///< of the document
    QDate issued;
    int side = 0; ///< 0 is received, 1 is paid by the firm
    int currency = 0;
    DualAmount toPay;
    QDate due;
    DualAmount paid;
    QDate paidOn;
    Currency inMoney; ///< what late payments had to bring, see `paidInMoney`; else all that was asked for
    int setOff = 0; ///< the payment that it was set off against
    bool booked = false; ///< in a cash or bank report
    bool hasNote = false; ///< an interest note was issued for it

    bool isFree() const { return document == 0; }
    bool isOpen() const { return document != 0 && paid.isZero() && setOff == 0 && !booked; }
    /// Paid, as its user typed in the document: no report tells of it yet.
    bool isPaidByHand() const { return document != 0 && !paid.isZero() && setOff == 0 && !booked; }
    /// What was typed as paid above what is asked for. Of a cash item it is a payment of its own.
    bool isOverpaid() const { return document != 0 && setOff == 0 && !booked && paid.foreign > toPay.foreign; }
    bool isLinked() const { return setOff != 0 || (booked && !isFree()); }
    SettlementItem refund() const; ///< an overpayment as what it is: asked back since that day
    /// Open, and due before that day.
    bool isOverdue(QDate day) const { return isOpen() && due.isValid() && due < day; }
    /// What it adds to the balance of that day, above 0 in the firm's favour: what was asked for and not paid by then.
    /// What was paid by then, and wasn't asked for, is owed back.
    DualAmount balance(QDate day) const;
    bool operator==(const SettlementItem &) const = default;
};
using SettlementItems = std::vector<SettlementItem>;

/// SQL of what a row of PLATNOSC tells in its own currency. Payments of old books that belong to no document name none,
/// and have no amount in it: they are in zł.
struct PaymentSql {
    QString currency, toPay, paid;
};
PaymentSql paymentSql(const QString &alias);

/// The rows of `condition`, SQL over PLATNOSC "p" and its entry "k" (KSIEGA), the oldest due dates first.
SettlementItems readSettlements(const QString &condition, const QVariantList &values = {});
SettlementItems itemsOf(const QList<int> &payments); ///< those rows
SettlementItems itemsOfDocuments(const QList<int> &entries);
SettlementItems settlementsOf(const QList<int> &contractors); ///< all of theirs
