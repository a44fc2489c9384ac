/*
 * Reckons with the list of payments of one document, without reading or writing any table. The
 * functions take a list and return or change it so that what its rows ask for in a currency still
 * adds up to the right sum. `settlePayment`, `takeBackPayment`, `detachPayment`,
 * `changeInstalment` and `removeInstalment` change one row and share out the difference, largely
 * through AlignInstalments and MergeOpenInstalments. Afterwards `gatherGrosze` puts the remaining
 * zł on one row. The sum has to be taken before rows are changed or erased, as it can't be found
 * afterwards.
 */
#include "payments/payments.h"

#include <algorithm>

static DualAmount signedToPay(const Payment &payment)
{
    // Side 0 counts as plus and the other as minus, so that instalments and refunds can be added
    // up.
    return payment.side == 0 ? payment.toPay : -payment.toPay;
}

static void setSignedToPay(Payment &payment, const DualAmount &amount)
{
    // Zero goes to side 0. The stored foreign amount is never negative; its direction is in
    // `side`.
    const bool received = amount.foreign >= 0;
    payment.side = received ? 0 : 1;
    payment.toPay = received ? amount : -amount;
}

DualAmount sumToPay(const Payments &payments, int currency)
{
    DualAmount sum;
    for (const Payment &payment : payments)
        if (payment.currency == currency)
            sum += signedToPay(payment);
    return sum;
}

/// Whether two amounts point the same way; 0 points nowhere.
static bool sameDirection(const DualAmount &a, const DualAmount &b)
{
    return a.foreign.sign() * b.foreign.sign() > 0;
}

/// Who still has to pay has the grosze that conversions left over, at last, and rather than with an amount that was
/// typed; where nothing is open, the last one.
static Payment *takingGrosze(Payments &payments, int currency)
{
    const auto place = [](const Payment &payment) {
        // Compared from left to right: open before paid, untyped before typed, then the latest due
        // date. Among equals `>=` lets the later row win.
        return payment.isOpen() ? std::tuple(1, !payment.isTyped(Payment::AmountTyped), payment.due)
                                : std::tuple(0, false, QDate());
    };
    Payment *last = nullptr;
    for (Payment &payment : payments)
        if (payment.currency == currency && (last == nullptr || place(payment) >= place(*last)))
            last = &payment;
    return last;
}

void gatherGrosze(Payments &payments, Currency whole, int currency)
{
    Payment *last = takingGrosze(payments, currency);
    if (last == nullptr)
        return;
    // The exchange difference depends on the zł asked for, so it is reckoned again whenever they
    // change.
    const auto ask = [](Payment &payment, Currency pln) {
        if (payment.toPay.pln == pln)
            return;
        payment.toPay.pln = pln;
        payment.exchangeDifference = exchangeDifferenceOf(payment);
    };
    const Currency grosze = Currency::fromGrosze(5);
    for (Payment &payment : payments) {
        if (payment.currency != currency || &payment == last || !payment.rate.isKnown())
            continue;
        const Currency atRate = payment.rate.toPln(payment.toPay.foreign);
        // A paid row returns to its rate unless its zł already match the payment, its amount was
        // typed or differences are booked for it. An open one does so if it is at most 5 grosze
        // off; a larger gap is left alone.
        if (payment.isPaid() ? payment.paid.amount.pln != payment.toPay.pln && !payment.isTyped(Payment::AmountTyped)
                    && payment.booking.differences == 0
                             : payment.isOpen() && (payment.toPay.pln - atRate).abs() <= grosze)
            ask(payment, atRate);
    }
    // Measured after the loop, which may itself have changed zł. Three rows of 10 at 4.3333 ask
    // for 43.33 each, 129.99 together; with a whole of 130.00 the last gets 43.34.
    const Currency left = whole - sumToPay(payments, currency).pln;
    ask(*last, last->toPay.pln + (last->side == 0 ? left : -left));
}

/// Where more was paid than the document asks for, and it asks for less still, the surplus grows. Answers what is
/// still missing.
static DualAmount addToSurplus(Payments &payments, const DualAmount &missing, int currency)
{
    for (Payment &payment : payments) {
        // Say 120 was paid where 100 was asked for, and 10 less is wanted: the row asks for 90 and
        // its surplus grows from 20 to 30. The row must keep its direction, so a reduction down to
        // zero or beyond isn't taken here.
        const DualAmount less = signedToPay(payment) + missing;
        if (payment.currency != currency || payment.isBooked() || payment.paid.amount.foreign <= payment.toPay.foreign
            || sameDirection(signedToPay(payment), missing) || !sameDirection(signedToPay(payment), less))
            continue;
        setSignedToPay(payment, less);
        payment.exchangeDifference = exchangeDifferenceOf(payment);
        return {};
    }
    return missing;
}

/// What was paid above its instalment pays what the document asks for in addition. Answers what is still missing.
static DualAmount takeFromSurplus(Payments &payments, DualAmount missing, int currency)
{
    for (Payment &payment : payments) {
        const Currency surplus = payment.paid.amount.foreign - payment.toPay.foreign;
        if (missing.foreign.isZero() || payment.currency != currency || !payment.isPaid() || surplus <= 0
            || !sameDirection(signedToPay(payment), missing))
            continue;
        DualAmount amount = signedToPay(payment) + missing;
        // The row can't ask for more than was paid. With 100 asked for, 120 paid and 30 missing,
        // it goes up to 120, and 10 is still missing.
        if (missing.foreign.abs() > surplus) {
            const Currency paid = payment.paid.amount.foreign;
            amount = DualAmount{payment.rate.toPln(paid), paid};
            if (payment.side != 0)
                amount = -amount;
        }
        missing = missing - (amount - signedToPay(payment));
        setSignedToPay(payment, amount);
        payment.exchangeDifference = exchangeDifferenceOf(payment);
    }
    return missing;
}

/// Asks for what is missing, as `AlignInstalments` does.
static Payments askFor(DualAmount missing, Payments payments, const Payment &added)
{
    const auto isOpen = [&added](const Payment &p) { return p.isOpen() && p.currency == added.currency; };
    // What was divided from it, to be paid another day, was agreed upon.
    const auto rest = std::ranges::find_if(payments.rbegin(), payments.rend(), [&](const Payment &p) {
        return isOpen(p) && p.due == added.due && !p.isTyped(Payment::AmountTyped);
    });
    if (rest != payments.rend() && sameDirection(signedToPay(*rest) + missing, signedToPay(*rest))) {
        setSignedToPay(*rest, signedToPay(*rest) + missing);
        return payments;
    }
    for (auto i = payments.size(); i-- > 0 && !missing.foreign.isZero();) {
        Payment &payment = payments[i];
        if (!isOpen(payment))
            continue;
        const DualAmount amount = signedToPay(payment) + missing;
        if (sameDirection(amount, signedToPay(payment))) {
            setSignedToPay(payment, amount);
            return payments;
        }
        // The row would be used up or turned, so it goes and what it couldn't cover is carried on.
        // Taking 50 from rows of 60 and 40 removes the 40, and the remaining 10 turns the 60 into
        // 50.
        missing = amount;
        payments.erase(payments.begin() + std::ptrdiff_t(i));
    }
    // Reached when the open rows couldn't take it: a surplus is used for more that is asked for
    // before another one grows for less.
    missing = addToSurplus(payments, takeFromSurplus(payments, missing, added.currency), added.currency);
    if (!missing.foreign.isZero()) {
        // What still remains becomes a new row with id 0. If it is negative, setSignedToPay makes
        // it a refund on the other side.
        Payment payment = added;
        payment.id = 0;
        setSignedToPay(payment, missing);
        payments.push_back(payment);
    }
    return payments;
}

Payments AlignInstalments(Payments payments, const DualAmount &toPay, const Payment &added)
{
    const DualAmount missing = toPay - sumToPay(payments, added.currency);
    if (missing.isZero())
        return payments;
    // If only zł differ, the instalments keep their foreign amounts and `gatherGrosze` alone evens
    // them out.
    if (!missing.foreign.isZero())
        payments = askFor(missing, std::move(payments), added);
    gatherGrosze(payments, toPay.pln, added.currency);
    return payments;
}

static Payment atRate(Payment payment, const ExchangeRate &rate)
{
    payment.rate = rate;
    payment.toPay.pln = rate.toPln(payment.toPay.foreign);
    payment.exchangeDifference = exchangeDifferenceOf(payment);
    return payment;
}

Payment inCurrency(Payment payment, int currency, const ExchangeRate &rate)
{
    payment.currency = currency;
    // An open row has no rate of payment, so it isn't given one.
    if (payment.isPaid())
        payment.paid.rate = rate;
    payment.paid.amount.pln = rate.toPln(payment.paid.amount.foreign);
    return atRate(payment, rate);
}

Payments RecalcPaymentRates(Payments payments, int currency, const ExchangeRate &rate, int vatCurrency)
{
    for (Payment &payment : payments) {
        // A payment made at the rate of its instalment follows the new rate with it. One with a
        // rate of its own, or a booked one, keeps what was paid, and the change shows in its
        // exchange difference.
        const bool isPaidAtItsRate = !payment.isBooked() && payment.isPaid() && payment.paid.rate == payment.rate;
        if (payment.currency == currency)
            payment = isPaidAtItsRate ? inCurrency(payment, currency, rate) : atRate(payment, rate);
        else if (!payment.isBooked() && (vatCurrency == 0 || payment.currency != vatCurrency))
            payment = inCurrency(payment, currency, rate);
    }
    return payments;
}

/// What the row was before it was paid. Its form and number are known only when they were kept.
static Payment::State stateBefore(const Payment &payment)
{
    Payment::State state = payment.before;
    // Without a kept form, or with a booking that came from the document, the number is taken from
    // the payment itself.
    if (state.form == 0 || payment.booking.fromDocument)
        state.document = payment.paid.document;
    if (state.form == 0)
        state.form = payment.paid.form;
    return state;
}

/// Leaves the part that was paid in `payment` and returns an open instalment for the rest. What the row was before is
/// shared in the same way.
static Payment takeRest(Payment &payment)
{
    const Currency paid = payment.paid.amount.foreign;
    Payment rest = payment;
    rest.id = rest.cashItem = rest.compensation = 0;
    // With 100 asked for and 30 paid, the row keeps 30 and the rest gets 70. The rest is found by
    // subtraction, so no grosz is lost between the two.
    payment.toPay = partOf(payment.toPay, paid);
    rest.toPay = rest.toPay - payment.toPay;
    if (!payment.before.amount.foreign.isZero()) {
        payment.before.amount = partOf(payment.before.amount, paid);
        rest.before.amount = rest.before.amount - payment.before.amount;
    }
    // Must come before the next two lines, as `stateBefore` reads both `before` and `booking`.
    rest.paid = stateBefore(rest);
    rest.before = {};
    rest.booking = {};
    if (!rest.isPaid())
        rest.typed &= ~(Payment::PaidTyped | Payment::PaidByForm);
    rest.exchangeDifference = exchangeDifferenceOf(rest);
    return rest;
}

static Payment takeSurplus(Payment &payment)
{
    // The advance has no id, asks for nothing and keeps the cash item. With 100 asked for and 120
    // paid, the row keeps 100 of the payment and the advance gets 20.
    Payment advance{.side = payment.side,
                    .currency = payment.currency,
                    .paid = payment.paid,
                    .cashItem = payment.cashItem,
                    .type = payment.type,
                    .cashCurrency = payment.cashCurrency};
    payment.paid.amount = partOf(payment.paid.amount, payment.toPay.foreign);
    advance.paid.amount = advance.paid.amount - payment.paid.amount;
    return advance;
}

/// What a payment left open is an instalment of its own again.
static Payments reopenRest(Payments payments, std::size_t at)
{
    Payment &payment = payments[at];
    const int currency = payment.currency;
    // Taken before the row is divided, so that `gatherGrosze` can restore the same zł at the end.
    const Currency whole = sumToPay(payments, currency).pln;
    const bool part = payment.paid.amount.foreign < payment.toPay.foreign;
    const Payment rest = part ? takeRest(payment) : Payment();
    payment.exchangeDifference = exchangeDifferenceOf(payment);
    if (part) {
        payments.push_back(rest);
        // The rest joins an open instalment with the same day, form and currency, so repeated part
        // payments don't scatter it over many rows.
        payments = MergeOpenInstalments(payments, rest.due, rest.paid.form, currency);
    }
    gatherGrosze(payments, whole, currency);
    return payments;
}

/// What a smaller payment had left open is paid by the same row again.
static void payRestToo(Payments &payments, qint64 id)
{
    Payment &payment = *std::ranges::find(payments, id, &Payment::id);
    // If the row had already been paid before this payment, what it asks for isn't widened. The
    // row must exist, which `settlePayment` has checked.
    if (stateBefore(payment).amount.foreign != 0)
        return;
    for (Payment &rest : payments) {
        // Reckoned again in each round, as the row asks for more after every rest it takes over.
        // With 30 asked for, a rest of 70 and 100 paid now, the row asks for 100 and the rest
        // drops to 0 and is erased below.
        const Currency surplus = payment.paid.amount.foreign - payment.toPay.foreign;
        if (surplus <= 0 || !rest.isOpen() || rest.due != payment.due || rest.side != payment.side
            || rest.currency != payment.currency)
            continue;
        const DualAmount whole = payment.toPay + rest.toPay; // divided anew, as if the smaller one had never been
        payment.toPay = partOf(whole, payment.toPay.foreign + std::min(surplus, rest.toPay.foreign));
        rest.toPay = whole - payment.toPay;
    }
    std::erase_if(payments, [](const Payment &rest) { return rest.isOpen() && rest.toPay.foreign.isZero(); });
}

Settlement settlePayment(Payments payments, qint64 id)
{
    auto payment = std::ranges::find(payments, id, &Payment::id);
    if (payment == payments.end() || !payment->isPaid())
        return {payments, {}};
    payRestToo(payments, id);
    // Looked up anew, because `payRestToo` may have erased rows, which makes the earlier iterator
    // invalid.
    payment = std::ranges::find(payments, id, &Payment::id);
    std::optional<Payment> advance;
    if (payment->paid.amount.foreign > payment->toPay.foreign)
        advance = takeSurplus(*payment);
    return {reopenRest(payments, std::size_t(payment - payments.begin())), advance};
}

Payments MergeOpenInstalments(Payments payments, QDate due, int form, int currency)
{
    const auto belongs = [=](const Payment &p) {
        return p.isOpen() && p.due == due && p.paid.form == form && p.currency == currency;
    };
    const auto first = std::ranges::find_if(payments, belongs);
    if (first == payments.end())
        return payments;
    DualAmount sum;
    for (const Payment &payment : payments)
        if (belongs(payment))
            sum += signedToPay(payment);
    // The first row survives and carries the sum; erasing behind it leaves `first` valid.
    payments.erase(std::remove_if(first + 1, payments.end(), belongs), payments.end());
    if (!sum.foreign.isZero()) {
        setSignedToPay(*first, sum);
    } else {
        // An instalment of 50 and a refund of 50 cancel out and both disappear. Zł left over from
        // different rates are handed to the remaining rows, so the total in zł stays.
        payments.erase(first);
        gatherGrosze(payments, sumToPay(payments, currency).pln + sum.pln, currency);
    }
    return payments;
}

/// Joins those that were paid in the same way as the one with that id into the first of them: a cash item had divided
/// them.
static Payments joinPaidLike(Payments payments, qint64 id)
{
    // Two payments count as alike if they agree in everything not cleared here, such as day, form,
    // rate, side and currency.
    const auto way = [](Payment payment) { // and time
        payment.id = payment.imported = payment.importedPartner = 0;
        payment.toPay = payment.paid.amount = {};
        payment.exchangeDifference = 0;
        payment.typed = 0;
        payment.paid.document.clear();
        return payment;
    };
    const Payment like = way(*std::ranges::find(payments, id, &Payment::id));
    const auto belongs = [&](const Payment &p) { return p.isPaid() && !p.isBooked() && way(p) == like; };
    // The first match may stand before the row with that id, and then the joined payment keeps the
    // other row's id.
    const auto first = std::ranges::find_if(payments, belongs);
    for (auto other = first + 1; other != payments.end(); ++other)
        if (belongs(*other)) {
            first->toPay += other->toPay;
            first->paid.amount += other->paid.amount;
        }
    first->exchangeDifference = exchangeDifferenceOf(*first);
    payments.erase(std::remove_if(first + 1, payments.end(), belongs), payments.end());
    return payments;
}

Payments takeBackPayment(Payments payments, qint64 id)
{
    const auto payment = std::ranges::find(payments, id, &Payment::id);
    if (payment == payments.end())
        return payments;
    // The earlier state is restored while `before` and `booking` still hold it; both are emptied
    // afterwards.
    payment->paid = stateBefore(*payment);
    payment->before = {};
    payment->cashItem = payment->compensation = 0;
    payment->booking = {};
    payment->exchangeDifference = exchangeDifferenceOf(*payment);
    const int currency = payment->currency;
    const Currency whole = sumToPay(payments, currency).pln;
    // If an earlier payment comes back, it is joined with its like. Otherwise the row is open and
    // merges: a payment of 30 taken back beside an open 70 becomes 100 again, if day and form
    // agree.
    payments = payment->isPaid() ? joinPaidLike(payments, id)
                                 : MergeOpenInstalments(payments, payment->due, payment->paid.form, currency);
    gatherGrosze(payments, whole, currency);
    return payments;
}

/// An instalment that is paid as this one was to be.
static Payment openLike(const Payment &payment)
{
    return {.currency = payment.currency,
            .rate = payment.rate,
            .due = payment.due,
            .paid = {.form = stateBefore(payment).form}};
}

Settlement detachPayment(Payments payments, qint64 id)
{
    const auto payment = std::ranges::find(payments, id, &Payment::id);
    if (payment == payments.end())
        return {payments, {}};
    const DualAmount whole = sumToPay(payments, payment->currency);
    const Payment like = openLike(*payment);
    // The payment keeps its id and what was paid but asks for nothing any more; `asked` takes over
    // its demand as a row with id 0.
    Payment free = *payment;
    free.toPay = {};
    free.due = {};
    free.paid.document = free.knowsPurpose() ? free.before.document : QString();
    free.before = {};
    free.exchangeDifference = 0;
    free.booking = {.inReport = free.booking.inReport, .automatic = free.booking.automatic};
    free.typed = 0;
    Payment asked = like; // again, on its own day
    asked.typed = payment->typed & ~(Payment::PaidTyped | Payment::PaidByForm);
    asked.side = payment->side;
    asked.toPay = payment->toPay;
    // If the booking came from the document and the row had been paid before, that earlier payment
    // takes its place again, so the demand isn't opened.
    if (const Payment::State typed = stateBefore(*payment);
        payment->booking.fromDocument && !typed.amount.isZero()) { // it was another payment after all
        asked.paid = typed;
        asked.typed = payment->typed;
        asked.exchangeDifference = exchangeDifferenceOf(asked);
    }
    // Everything needed from the row has been copied by now, as erasing makes `payment` invalid.
    payments.erase(payment);
    payments.push_back(asked);
    payments = AlignInstalments(MergeOpenInstalments(payments, like.due, like.paid.form, like.currency), whole, like);
    // AlignInstalments returns early if nothing is missing, so the zł are gathered here in any
    // case.
    gatherGrosze(payments, whole.pln, like.currency);
    return {payments, free};
}

Payments removeInstalment(Payments payments, qint64 id)
{
    const auto payment = std::ranges::find(payments, id, &Payment::id);
    if (payment == payments.end())
        return payments;
    // The old sum still holds after the row is gone. Deleting the 40 of 60 and 40, both open,
    // leaves 100 on the other; with no row to take it, a new one like the deleted appears.
    const DualAmount whole = sumToPay(payments, payment->currency);
    const Payment like = openLike(*payment);
    payments.erase(payment);
    return AlignInstalments(payments, whole, like);
}

/// Keeps the sum at `whole` after row `at` got another amount. What is missing becomes an instalment like `like`.
static Payments makeUpFor(Payments payments, std::size_t at, const DualAmount &whole, const Payment &like)
{
    // Rows behind the changed one give way first, and those before it keep their amounts if that
    // is enough. When the middle one of 50, 30 and 20 becomes 40, the last drops to 10.
    const auto behind = payments.begin() + std::ptrdiff_t(at) + 1;
    Payments later(behind, payments.end());
    payments.erase(behind, payments.end());
    const DualAmount left = whole - sumToPay(payments, like.currency);
    // If the rows up to `at` already ask for more than the whole, the later ones aren't aligned by
    // themselves, and the last line reduces the list as a whole.
    if (left.foreign.sign() * whole.foreign.sign() >= 0)
        later = AlignInstalments(later, left, like);
    payments.insert(payments.end(), later.begin(), later.end());
    return AlignInstalments(payments, whole, like);
}

/// What the open instalments beside row `at` ask for in its currency and direction.
static DualAmount openBeside(const Payments &payments, std::size_t at)
{
    DualAmount sum;
    for (std::size_t i = 0; i < payments.size(); ++i)
        if (const Payment &p = payments[i]; i != at && p.isOpen() && p.currency == payments[at].currency)
            sum += p.side == payments[at].side ? p.toPay : -p.toPay;
    return sum;
}

/// Who pays more than the row asks for pays the other open instalments with it.
static void payOthersToo(Payments &payments, std::size_t at)
{
    Payment &payment = payments[at];
    const Currency surplus = payment.paid.amount.foreign - payment.toPay.foreign;
    const DualAmount others = openBeside(payments, at);
    if (others.foreign <= 0 || surplus <= 0)
        return;
    // With 60 asked for and 40 open beside it, paying 100 makes the row ask for 100 and paying 80
    // makes it ask for 80. What goes beyond the others stays a surplus of the row. The others are
    // reduced by the `makeUpFor` that follows.
    if (surplus >= others.foreign)
        payment.toPay += others;
    else
        payment.toPay = {payment.rate.toPln(payment.paid.amount.foreign), payment.paid.amount.foreign};
}

Payments changeInstalment(Payments payments, const Payment &changed)
{
    const auto payment = std::ranges::find(payments, changed.id, &Payment::id);
    if (payment == payments.end())
        return payments;
    // An amount of zero without a payment means that the instalment is given up, as if it had been
    // deleted.
    if (changed.toPay.isZero() && !changed.isPaid())
        return removeInstalment(payments, changed.id);
    // Looked up each time, since aligning erases and adds rows and so shifts positions.
    const auto row = [&] {
        return std::size_t(std::ranges::find(payments, changed.id, &Payment::id) - payments.begin());
    };
    const DualAmount whole = sumToPay(payments, payment->currency);
    const Payment before = std::exchange(*payment, changed), like = openLike(before);
    // Turns a negative typed amount into a positive one on the other side.
    setSignedToPay(*payment, signedToPay(changed));
    if (payment->paid.amount.foreign < 0) // the side tells the direction
        payment->paid.amount = -payment->paid.amount;
    if (!changed.isPaid())
        payment->paid = {.form = changed.paid.form, .document = changed.paid.document};
    else if (!before.isPaid())
        payment->before = before.paid;
    payments = makeUpFor(payments, row(), whole, like);
    // A payment that was cleared in the grid is taken back like one whose booking goes, after the
    // sum has been made up.
    if (!changed.isPaid())
        return before.isPaid() ? takeBackPayment(payments, changed.id) : payments;
    payOthersToo(payments, row());
    // A second time, because `payOthersToo` may have raised the row, and the other open
    // instalments must shrink by as much.
    payments = makeUpFor(payments, row(), whole, like);
    return reopenRest(payments, row());
}

Currency exchangeDifferenceOf(const Payment &payment)
{
    const DualAmount &paid = payment.paid.amount;
    if (payment.toPay.isZero() || paid.pln.isZero()) // its rate isn't known yet
        return 0;
    // Paid in full, it is compared with the zł asked for, so rounding at the rate makes no
    // difference: 440 paid for 430 gives 10. Otherwise the paid part is converted at the
    // instalment's rate.
    return paid.pln - (paid.foreign == payment.toPay.foreign ? payment.toPay.pln : payment.rate.toPln(paid.foreign));
}
