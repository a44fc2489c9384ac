#pragma once

#include "cash/booking.h"
#include "cash/statements/statementimport.h"
#include <QSet>

/// Makes an item of the report from each payment, all or nothing, and answers their keys. What names an invoice pays
/// it: a part leaves the rest open, a surplus is an advance.
QList<int> writePayments(const StatementPlan &plan, const StatementReport &report);
/// Asks before payments of these entries, each with its day, bring VAT into a closed declaration.
void askAboutClosedVat(const std::vector<std::pair<int, QDate>> &paid);
void highlightRows(const QString &table, const QList<int> &ids); ///< for the current user

struct InvoiceTerms {
    int currency = 0; ///< 0 for the zł
    QDate due = {}; ///< this instalment first; then the earliest one
    QString text = {}; ///< of money that the invoice doesn't ask for
    int key = 0; ///< of the payment, in the program that both come from
};
/// How an amount pays the open instalments of a ledger entry, or which payment of it is meant.
std::vector<CashPayment> paymentsOfInvoice(int document, int side, Currency amount, const InvoiceTerms &terms);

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
