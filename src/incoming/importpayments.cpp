#include "incoming/importpayments.h"

#include "base/errors.h"
#include "data/currencies.h"

namespace {

void payInCash(Payment &payment, QDate day, int form)
{
    payment.paid = {payment.toPay, payment.rate, day, form, {}, payment.paid.document};
}

/// One instalment as the document has it. What was paid in it may be a part.
Payment instalmentOf(const PaymentsToImport &import, const ImportDocument::Payment &source)
{
    Payment payment{.currency = import.entry.currency, .rate = import.entry.rate};
    if (!source.currency.isEmpty()) {
        payment.currency = dataModule<TdtmWaluty>().FindByCode(source.currency);
        if (!isForeignCurrency(payment.currency))
            payment.rate = {1};
    }
    const Currency toPay = import.purchase ? -source.toPay : source.toPay;
    payment.side = toPay < 0 ? 1 : 0;
    payment.toPay = {payment.rate.toPln(toPay.abs()), toPay.abs()};
    payment.due = source.due.isValid() ? source.due : import.entry.due;
    const int form = import.forms.named(source.form);
    payment.paid.form = form > 0 ? form : import.forms.transfer;
    if (import.paidInCash) {
        payInCash(payment, import.document.date, import.forms.cash);
    } else if (!source.paid.isZero()) {
        const ExchangeRate rate{source.rate.isZero() ? payment.rate.rate : source.rate, payment.rate.unit};
        payment.paid.rate = rate;
        payment.paid.amount = {rate.toPln(source.paid), source.paid};
        payment.paid.date = source.paidOn.isValid() ? source.paidOn : import.document.date;
    }
    if (!import.paidInCash)
        payment.paid.number = source.cashDocument.left(25);
    if (source.setOffWith > 0) {
        const int partner = import.forms.named(source.formOfPartner);
        payment.before.form = partner > 0 ? partner : payment.paid.form;
    }
    return payment;
}

/// What the document asks for in each currency. Booked were only amounts whose VAT is deducted or charged.
Payments askedByDocument(const PaymentsToImport &import, const Payments &asked)
{
    const bool inOneCurrency =
        std::ranges::all_of(asked, [&](const Payment &payment) { return payment.currency == import.entry.currency; });
    if (!inOneCurrency)
        return asked;
    const Payment like{.currency = import.entry.currency,
                       .rate = import.entry.rate,
                       .due = import.entry.due,
                       .paid = {.form = import.forms.transfer}};
    return AlignInstalments(asked, import.toPay, like);
}

} // namespace

PaymentsOfDocuments paymentsOf(const PaymentsToImport &import, const Payments &asked)
{
    const Payments wanted = askedByDocument(import, asked);
    PaymentsOfDocuments result;
    if (import.document.payments.empty()) {
        result.payments = wanted;
        for (Payment &payment : result.payments) {
            payment.due = import.entry.due;
            payment.paid.form = import.document.cash == true ? import.forms.cash : import.forms.transfer;
            if (import.paidInCash)
                payInCash(payment, import.entry.issued, import.forms.cash);
        }
        return result;
    }

    Payments payments;
    for (const ImportDocument::Payment &source : import.document.payments) {
        Payment payment = instalmentOf(import, source);
        if (payment.toPay.foreign.isZero() && !payment.isPaid())
            continue;
        if (std::ranges::find(wanted, payment.currency, &Payment::currency) == wanted.end())
            throw Error("Dokument nie ma kwot do zapłaty w walucie swoich płatności.");
        result.sources.push_back(&source);
        payment.id = -qint64(result.sources.size()); // until it is stored
        payments.push_back(payment);
    }
    for (qint64 id = -1; id >= -qint64(result.sources.size()); --id)
        if (const auto payment = std::ranges::find(payments, id, &Payment::id);
            payment != payments.end() && payment->paid.amount.foreign < payment->toPay.foreign)
            payments = settlePayment(payments, id).payments;
    for (const Payment &one : wanted) {
        Payment like = one;
        like.paid = {.form = one.paid.form};
        payments = AlignInstalments(payments, sumToPay(wanted, one.currency), like);
    }
    // Those of the document come first, so that their sources can be told by their order.
    std::vector<const ImportDocument::Payment *> sources;
    std::ranges::stable_sort(payments, [](const Payment &a, const Payment &b) { return a.id < 0 && b.id >= 0; });
    for (Payment &payment : payments)
        if (payment.id < 0) {
            sources.push_back(result.sources[std::size_t(-payment.id - 1)]);
            payment.id = 0;
        }
    return {payments, sources};
}
