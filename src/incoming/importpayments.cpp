#include "incoming/importpayments.h"

#include "base/errors.h"
#include "currencies/currencies.h"
#include "currencies/currencylist.h"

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
        const int place = currencyPlace(source.currency), known = dataModule<TdtmWaluty>().FindByCode(source.currency);
        payment.currency = known > 0 ? known : -place; // none is stored in a currency that isn't used here
        if (place == 0)
            payment.rate = {1};
        else if (payment.currency != import.entry.currency) // 0 where nobody knows it
            payment.rate = {source.rate, CurrencyUnit(place)};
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

/// Takes that much of a payment off it, as one of its own.
Payment splitOff(Payment &payment, Currency amount)
{
    Payment part = payment;
    part.id = 0;
    part.toPay = partOf(payment.toPay, amount);
    payment.toPay = payment.toPay - part.toPay;
    if (payment.isPaid()) {
        part.paid.amount = partOf(payment.paid.amount, amount);
        payment.paid.amount = payment.paid.amount - part.paid.amount;
    }
    return part;
}

/// Those that ask for more in their currency than the document does: of one that asks for VAT in zł, what goes beyond
/// it.
Payments takeStrangers(Payments &payments, const Payments &wanted, int own)
{
    Payments strangers;
    for (std::size_t i = payments.size(); i-- > 0;) {
        Payment &payment = payments[i];
        if (payment.currency == own)
            continue;
        const Currency surplus =
            sumToPay(payments, payment.currency).foreign.abs() - sumToPay(wanted, payment.currency).foreign.abs();
        if (surplus <= 0)
            continue;
        if (surplus < payment.toPay.foreign) {
            strangers.insert(strangers.begin(), splitOff(payment, surplus));
        } else {
            strangers.insert(strangers.begin(), payment);
            payments.erase(payments.begin() + std::ptrdiff_t(i));
        }
    }
    return strangers;
}

/// What was agreed in another currency pays `part` of the document. What it brought in zł tells its rate; a document in
/// zł has none, and is paid.
void payPart(Payment &payment, const DualAmount &part, const PayingDocument &document)
{
    const DualAmount asked = part.foreign < 0 ? -part : part;
    if (payment.isPaid()) {
        Payment::State &paid = payment.paid;
        const DualAmount brought = paid.amount;
        paid.amount = brought.foreign == payment.toPay.foreign
            ? asked
            : partOf(asked, asked.foreign.share(brought.foreign, payment.toPay.foreign, 2));
        paid.rate = document.rate;
        if (isForeignCurrency(document.currency) && !brought.pln.isZero()) {
            paid.amount.pln = brought.pln;
            paid.rate.rate = brought.pln.share(Currency(document.rate.unit), paid.amount.foreign, 4);
        }
    }
    payment.side = part.foreign < 0 ? 1 : 0;
    payment.toPay = asked;
    payment.currency = document.currency;
    payment.rate = document.rate;
}

/// What payments in another currency pay together. When they bring about as much as is open, the rest is a matter of
/// rates.
DualAmount paidTogether(const Payments &strangers, const DualAmount &open, const ExchangeRate &rate)
{
    const Currency worth = sumToPay(strangers, strangers[0].currency).pln; // 0: nobody knows their rate
    const bool all = worth.isZero() || (worth - open.pln).abs() * 10 < open.pln.abs();
    return all ? open : DualAmount{worth, rate.fromPln(worth)};
}

/// Instalments are in the currency of their document. Those in another one share what it still asks for.
void bringIntoItsCurrency(Payments &payments, const Payments &wanted, const PayingDocument &document)
{
    Payments own = payments;
    Payments strangers = takeStrangers(own, wanted, document.currency);
    if (strangers.empty())
        return;
    const int currency = strangers[0].currency;
    const DualAmount open = sumToPay(wanted, document.currency) - sumToPay(own, document.currency);
    Currency asked = sumToPay(strangers, currency).foreign;
    if (open.foreign.sign() * asked.sign() <= 0
        || !std::ranges::all_of(strangers, [&](const Payment &payment) { return payment.currency == currency; })) {
        if (std::ranges::any_of(strangers, [&](const Payment &payment) {
                return std::ranges::find(wanted, payment.currency, &Payment::currency) == wanted.end();
            }))
            throw Error("Dokument nie ma kwot do zapłaty w walucie swoich płatności.");
        return;
    }
    DualAmount left = paidTogether(strangers, open, document.rate);
    for (Payment &payment : strangers) {
        const Currency amount = payment.side == 0 ? payment.toPay.foreign : -payment.toPay.foreign;
        const DualAmount part{left.pln.share(amount, asked, 2), left.foreign.share(amount, asked, 2)};
        left = left - part;
        asked -= amount;
        payPart(payment, part, document);
        own.push_back(payment);
    }
    payments = own;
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
            if (import.paidInCash && import.document.cash != false)
                payInCash(payment, import.entry.issued, import.forms.cash);
        }
        return result;
    }

    Payments payments;
    for (const ImportDocument::Payment &source : import.document.payments) {
        Payment payment = instalmentOf(import, source);
        if (payment.toPay.foreign.isZero() && !payment.isPaid())
            continue;
        result.sources.push_back(&source);
        payment.id = -qint64(result.sources.size()); // until it is stored
        payments.push_back(payment);
    }
    for (qint64 id = -1; id >= -qint64(result.sources.size()); --id)
        if (const auto payment = std::ranges::find(payments, id, &Payment::id);
            payment != payments.end() && payment->paid.amount.foreign < payment->toPay.foreign)
            payments = settlePayment(payments, id).payments;
    bringIntoItsCurrency(payments, wanted, import.entry);
    for (const Payment &one : wanted) {
        Payment like = one;
        like.paid = {.form = one.paid.form};
        payments = AlignInstalments(payments, sumToPay(wanted, one.currency), like);
    }
    for (Payment &payment : payments)
        payment.exchangeDifference = exchangeDifferenceOf(payment);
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
