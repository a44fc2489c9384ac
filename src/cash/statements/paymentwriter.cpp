#include "cash/statements/paymentwriter.h"

#include "base/clock.h"
#include "core/datamodule.h"
#include "currencies/currencies.h"
#include "payments/bookedpayments.h"
#include "payments/dtmplatnosc.h"

std::vector<CashPayment> paymentsOfInvoice(int document, int side, Currency amount, const InvoiceTerms &terms)
{
    Payments open = dataModule<TdtmPlatnosc>().paymentsOf({.id = document});
    std::erase_if(open, [&](const Payment &row) {
        const int currency = isForeignCurrency(row.currency) ? row.currency : 0;
        return row.isBooked() || row.side != side || currency != terms.currency;
    });
    const int meant = terms.key == 0 ? 0
                                     : database()
                                           .value(R"(SELECT min("@I") FROM firm."PLATNOSC"
                                                     WHERE "@IDoc"=?1 AND "@ImportI"=?2)",
                                                  {document, terms.key})
                                           .toInt();
    std::ranges::stable_sort(
        open, {}, [&](const Payment &row) { return std::tuple(row.id != meant, row.due != terms.due, row.due); });

    // It may have come with the invoice already, or was entered by hand: then it only gets its cash item.
    const bool allPaid = std::ranges::all_of(open, &Payment::isPaid);
    const auto known = std::ranges::find_if(
        open, [&](const Payment &row) { return row.paid.amount.foreign == amount && (row.id == meant || allPaid); });
    if (known != open.end())
        return {{.payment = int(known->id)}};
    std::erase_if(open, &Payment::isPaid);

    std::vector<CashPayment> payments;
    for (size_t i = 0; i < open.size() && !amount.isZero(); ++i) {
        const bool isLast = i + 1 == open.size(); // it takes the surplus
        const Currency part = isLast ? amount : std::min(amount, open[i].toPay.foreign);
        payments.push_back({.payment = int(open[i].id), .amount = part});
        amount -= part;
    }
    if (!amount.isZero())
        payments.push_back({.amount = amount, .side = side, .text = terms.text});
    return payments;
}

std::vector<ComingPayment> comingPayments(const std::vector<CashPayment> &payments, QDate day)
{
    std::vector<ComingPayment> coming;
    for (const CashPayment &payment : payments)
        if (payment.payment != 0)
            coming.push_back({payment.payment, day, payment.amount});
    return coming;
}

/// What the payment is for, where only the bank's notes tell it. It stands with the payment, so that lists, printouts
/// and settlements show it.
static QString purposeOf(const StatementEntry &entry)
{
    return entry.description.isEmpty() ? purposeIn(entry.texts) : QString();
}

std::vector<CashPayment> paymentsOf(const PlannedPayment &payment)
{
    const StatementEntry &entry = payment.entry;
    const int side = entry.amount > 0 ? 0 : 1;
    if (payment.payment > 0)
        return {{.payment = payment.payment}};
    return payment.document > 0
        ? paymentsOfInvoice(payment.document, side, entry.amount.abs(), {.text = payment.documentNumber})
        : std::vector<CashPayment>{{.amount = entry.amount.abs(), .side = side, .text = purposeOf(entry)}};
}

static CashItemValues itemOf(const PlannedPayment &payment, const StatementReport &report)
{
    const StatementEntry &entry = payment.entry;
    CashItemValues item{.report = report.id,
                        .kind = entry.amount > 0 ? CashItemKind::Receipt : CashItemKind::Payment,
                        .date = std::clamp(entry.date, report.from, report.to),
                        .contractor = payment.contractor,
                        .text = entry.description,
                        .number = entry.number,
                        .payments = paymentsOf(payment),
                        .more = {{"Notatki", entry.texts},
                                 {"KontoBankowe", entry.otherSide()},
                                 {"@Wyciag", toText(operationOf(entry))},
                                 {"@F7", ReadFromStatement},
                                 {"@F7DataCzas", Clock::now()}}};
    if (!entry.desk.contractorCode.isNull()) // 2: each payment tells its side
        item.more << std::pair{QString("RodzajKonta"), QVariant(entry.desk.invoice > 0 ? 0 : 2)};
    return item;
}

void ItemsInTurn::book()
{
    if (!m_items.empty())
        m_booked << bookCashItems(m_items);
    m_items.clear();
    m_documents.clear();
}

void ItemsInTurn::add(const QSet<int> &documents, const std::function<CashItemValues()> &item)
{
    if (m_documents.intersects(documents))
        book();
    m_documents |= documents;
    m_items.push_back(item());
}

QList<int> ItemsInTurn::finish()
{
    book();
    return std::exchange(m_booked, {});
}

QList<int> writePayments(const StatementPlan &plan, const StatementReport &report)
{
    Transaction together(database(), database().firmFolder());
    ItemsInTurn items;
    for (const PlannedPayment &payment : plan)
        items.add(payment.document > 0 ? QSet{payment.document} : QSet<int>(), [&] { return itemOf(payment, report); });
    const QList<int> written = items.finish();
    together.commit();
    return written;
}

void highlightRows(const QString &table, const QList<int> &ids)
{
    QzTable rows(table);
    rows.SetSilentFlags(true);
    rows.open();
    rows.highlightRows(ids, true);
}
