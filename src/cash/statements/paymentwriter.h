#pragma once

#include "cash/booking.h"
#include "cash/statements/statementimport.h"
#include "ledger/booking.h"
#include <QSet>

/// Makes an item of the report from each payment, all or nothing, and answers their keys. What names an invoice pays
/// it: a part leaves the rest open, a surplus is an advance.
QList<int> writePayments(const StatementPlan &plan, const StatementReport &report);
void highlightRows(const QString &table, const QList<int> &ids); ///< for the current user

struct InvoiceTerms {
    int currency = 0; ///< 0 for the zł
    QDate due = {}; ///< this instalment first; then the earliest one
    QString text = {}; ///< of money that the invoice doesn't ask for
    int key = 0; ///< of the payment, in the program that both come from
};
/// How an amount pays the open instalments of a ledger entry, or which payment of it is meant.
std::vector<CashPayment> paymentsOfInvoice(int document, int side, Currency amount, const InvoiceTerms &terms);
std::vector<CashPayment> paymentsOf(const PlannedPayment &payment); ///< what a line of a statement pays
/// The same for who asks about closed declarations first.
std::vector<ComingPayment> comingPayments(const std::vector<CashPayment> &payments, QDate day);

/// Books many items at once, but those apart that pay one document: what the first leaves open, the next one finds.
class ItemsInTurn {
public:
    void add(const QSet<int> &documents, const std::function<CashItemValues()> &item);
    QList<int> finish(); ///< their keys, in this order

private:
    void book();

    std::vector<CashItemValues> m_items;
    QSet<int> m_documents;
    QList<int> m_booked;
};
