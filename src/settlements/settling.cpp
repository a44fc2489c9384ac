#include "settlements/settling.h"

#include "base/errors.h"
#include <algorithm>

namespace {

[[noreturn]] void refuseSettled()
{
    throw Error("Ta płatność nie jest już otwarta. Ktoś ją zapłacił albo skompensował.");
}

Payment &unbookedRow(Payments &payments, qint64 id)
{
    const auto row = std::ranges::find(payments, id, &Payment::id);
    if (row == payments.end() || row->isBooked() || row->toPay.foreign.isZero())
        refuseSettled();
    return *row;
}

Payment &openRow(Payments &payments, qint64 id)
{
    Payment &row = unbookedRow(payments, id);
    if (row.isPaid())
        refuseSettled();
    return row;
}

/// Leaves `foreign` in the row and returns the rest as a new one like it.
Payment takeRest(Payment &row, Currency foreign)
{
    Payment rest = row;
    rest.id = 0;
    row.toPay = partOf(row.toPay, foreign);
    rest.toPay = rest.toPay - row.toPay;
    return rest;
}

} // namespace

Settlement associatePayment(Payments payments, qint64 instalment, const Payment &free)
{
    Payment &row = unbookedRow(payments, instalment);
    if (row.isPaid() && row.paid.amount.foreign != row.toPay.foreign)
        refuseSettled(); // what was typed above it is no money of this instalment
    if (free.side != row.side || free.currency != row.currency)
        throw Error("Skojarzyć można tylko płatności w tej samej walucie i po tej samej stronie.");
    Payment joined = free;
    std::optional<Payment> advance;
    if (free.paid.amount.foreign > row.toPay.foreign) {
        advance = free;
        advance->id = 0;
        advance->booking.automatic = true;
        joined.paid.amount = partOf(free.paid.amount, row.toPay.foreign);
        joined.booking.inReport = free.booking.inReport.share(row.toPay.foreign, free.paid.amount.foreign, 2);
        advance->paid.amount = free.paid.amount - joined.paid.amount;
        advance->booking.inReport = free.booking.inReport - joined.booking.inReport;
    }
    joined.toPay = partOf(row.toPay, joined.paid.amount.foreign);
    joined.rate = row.rate;
    joined.due = row.due;
    joined.before = row.paid; // what it is again when its cash item lets go
    joined.before.amount = row.isPaid() ? partOf(row.paid.amount, joined.toPay.foreign) : DualAmount();
    joined.typed = row.typed;
    joined.before.document = free.paid.document;
    joined.paid.document = row.paid.document;
    joined.booking.fromDocument = true;
    joined.exchangeDifference = exchangeDifferenceOf(joined);
    row.toPay = row.toPay - joined.toPay;
    row.paid.amount = row.paid.amount - joined.before.amount;
    row.exchangeDifference = exchangeDifferenceOf(row);
    if (row.toPay.foreign.isZero())
        std::erase_if(payments, [=](const Payment &p) { return p.id == instalment; });
    payments.push_back(joined);
    return {payments, advance};
}

Payments divideInstalment(Payments payments, qint64 id, Currency foreign, QDate due)
{
    Payment &row = openRow(payments, id);
    if (foreign <= 0 || foreign >= row.toPay.foreign)
        throw Error("Część musi być większa od zera i mniejsza od całej raty.");
    if (!due.isValid() || due == row.due)
        throw Error("Nowa rata musi mieć inny termin płatności niż dzielona.");
    Payment part = row;
    part.id = 0;
    part.toPay = partOf(row.toPay, foreign);
    part.due = due;
    row.toPay = row.toPay - part.toPay;
    Payments both{row, part};
    gatherGrosze(both, sumToPay(both, row.currency).pln, row.currency);
    row = both[0];
    payments.push_back(both[1]);
    return payments;
}

Payments mergeInstalments(Payments payments, const std::vector<qint64> &ids, qint64 kept)
{
    const Payment like = openRow(payments, kept);
    DualAmount sum;
    for (const qint64 id : ids) {
        const Payment &row = openRow(payments, id);
        if (row.currency != like.currency)
            throw Error("Połączyć można tylko raty w tej samej walucie.");
        sum += row.side == 0 ? row.toPay : -row.toPay;
    }
    if (ids.size() < 2 || std::ranges::find(ids, kept) == ids.end())
        throw Error("Zaznacz co najmniej dwie raty jednego dokumentu.");
    const DualAmount whole = sumToPay(payments, like.currency);
    std::erase_if(payments,
                  [&](const Payment &p) { return p.id != kept && std::ranges::find(ids, p.id) != ids.end(); });
    const auto row = std::ranges::find(payments, kept, &Payment::id);
    if (sum.foreign.isZero()) {
        payments.erase(row);
        return AlignInstalments(payments, whole, like); // grosze that their rates left
    }
    row->side = sum.foreign > 0 ? 0 : 1;
    row->toPay = sum.foreign > 0 ? sum : -sum;
    return payments;
}

Payments askBackSurplus(Payments payments, qint64 id)
{
    const auto row = std::ranges::find(payments, id, &Payment::id);
    if (row == payments.end() || row->isBooked() || row->paid.amount.foreign <= row->toPay.foreign)
        throw Error("Tej nadpłaty już nie ma. Odśwież okno i spróbuj ponownie.");
    const Currency paid = row->paid.amount.foreign;
    Payment refund{.side = 1 - row->side,
                   .currency = row->currency,
                   .toPay = DualAmount{row->rate.toPln(paid), paid} - row->toPay,
                   .rate = row->rate,
                   .due = row->paid.date,
                   .paid = {.form = row->paid.form}};
    row->toPay += refund.toPay;
    row->exchangeDifference = exchangeDifferenceOf(*row);
    payments.push_back(refund);
    return payments;
}

std::vector<SetOff> planCompensation(Payments payments)
{
    if (std::ranges::any_of(payments, [](const Payment &p) { return !p.isOpen(); }))
        throw Error("Skompensować można tylko płatności jeszcze niezapłacone.");
    if (std::ranges::any_of(payments, [&](const Payment &p) { return p.currency != payments.front().currency; }))
        throw Error("Skompensować można tylko płatności w tej samej walucie.");
    std::ranges::sort(payments, {}, [](const Payment &p) { return std::pair(p.due, p.id); });
    const auto paid = std::ranges::stable_partition(payments, [](const Payment &p) { return p.side == 0; });
    std::vector<SetOff> plan;
    auto ours = payments.begin(), theirs = paid.begin();
    while (ours != paid.begin() && theirs != payments.end()) {
        const Currency amount = std::min(ours->toPay.foreign, theirs->toPay.foreign);
        if (!amount.isZero())
            plan.push_back({ours->id, theirs->id, amount});
        for (auto *side : {&ours, &theirs})
            if (((*side)->toPay.foreign -= amount).isZero())
                ++*side;
    }
    if (plan.empty())
        throw Error("Zaznacz płatności po obu stronach: należności i zobowiązania.");
    return plan;
}

Payments cutInstalment(Payments payments, qint64 id, Currency foreign)
{
    Payment &row = openRow(payments, id);
    if (row.toPay.foreign < foreign)
        throw Error("Ta płatność nie jest już otwarta w całości. Odśwież okno i spróbuj ponownie.");
    if (row.toPay.foreign > foreign) {
        const Payment rest = takeRest(row, foreign);
        payments.push_back(rest);
    }
    return payments;
}

Payments setOffInstalment(Payments payments, qint64 id, qint64 partner, const ExchangeRate &rate, QDate day, int form)
{
    Payment &row = openRow(payments, id);
    row.before = row.paid;
    const Currency foreign = row.toPay.foreign;
    row.paid = {{rate.toPln(foreign), foreign}, rate, day, form, {}, row.paid.document};
    row.compensation = partner;
    row.exchangeDifference = exchangeDifferenceOf(row);
    return payments;
}
