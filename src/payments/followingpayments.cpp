/*
 * Keeps the payments of a document in step with it while it is edited. `follow` reckons from the
 * payments as they were last left and the terms that held then, not from its own previous result.
 * `followDocument` first notes what the user must have chosen himself, then opens the payments
 * that follow from the form, lets `align` change the amounts, and pays those again. `begin` must
 * come first, and `written` must be told what was stored after a `follow`, or the next call takes
 * the stored rows for a change by somebody else.
 */
#include "payments/followingpayments.h"

#include <algorithm>
#include <map>
#include <set>

static Payments::const_iterator sameIn(const Payments &payments, const Payment &payment)
{
    return std::ranges::find(payments, payment.id, &Payment::id);
}

/// Paid only because its form says so.
static bool isPaidByRule(const Payment &row, const ProposedTerms &terms, const CashRule &cash)
{
    return cash.form != 0 && row.isPaid() && !row.isBooked() && row.paid.form == cash.form
        && row.paid.date == terms.issued && row.paid.amount == row.toPay && !row.isTyped(Payment::PaidTyped);
}

static bool isProposed(const Payment &row, const ProposedTerms &terms)
{
    return !row.isTyped() && row.due == terms.due && row.paid.form == terms.form;
}

/// That of the document; where it asked for nothing, of what was paid for it before.
static int signOf(const ProposedTerms &terms, const Payments &payments)
{
    const auto paid =
        std::ranges::find_if(payments, [](const Payment &row) { return row.isPaid() && !row.isBooked(); });
    // With terms that ask for nothing, the first paid row that isn't booked gives the direction;
    // without such a row the sign stays 0, and nothing counts as turned or as a refund in the
    // steps that use it.
    return terms.sign != 0 || paid == payments.end() ? terms.sign : SignOfSide(0, *paid);
}

Payments followDocument(Payments payments, const ProposedTerms &before, const ProposedTerms &now, const CashRule &cash,
                        const AlignPayments &align)
{
    const int sign = signOf(before, payments);
    for (Payment &row : payments) { // what isn't as it would be proposed was left so by its user
        const bool isRefund = SignOfSide(0, row) * sign < 0, isVatAlone = row.currency != before.currency;
        // The rule would have paid such a cash instalment, so its being open is a choice and has
        // to survive. Refunds and the VAT part are left out, as being open tells nothing about
        // them.
        if (row.isOpen() && cash.form != 0 && row.paid.form == cash.form && !isRefund && !isVatAlone)
            row.typed |= Payment::PaidTyped;
        if (!row.isBooked() && before.form != 0 && row.paid.form != before.form)
            row.typed |= Payment::FormTyped;
    }
    // Who left a part of it open has told what isn't paid: nothing else is proposed as paid.
    const bool isLeftOpen = std::ranges::any_of(payments, [&](const Payment &row) {
        return row.isOpen() && (row.isTyped(Payment::PaidTyped) || (cash.form != 0 && row.paid.form == cash.form));
    });
    const bool isTurned = now.sign * sign < 0; // a wrong sign was typed, or corrected
    // The division into two currencies no longer fits, so the rows that aren't booked go, typed
    // ones too, and `align` has to ask for their amounts anew.
    if (now.vatInZloty != before.vatInZloty)
        std::erase_if(payments, [](const Payment &row) { return !row.isBooked(); });
    if (now.currency != before.currency) // what was only proposed in two currencies is proposed in one
        std::erase_if(payments, [&](const Payment &row) {
            const bool isVatPaidByForm =
                row.currency != before.currency && row.isTyped(Payment::PaidByForm) && isPaidByRule(row, before, cash);
            return (row.isOpen() || isVatPaidByForm) && isProposed(row, before);
        });
    for (Payment &row : payments) {
        if (row.isBooked())
            continue;
        if (isTurned)
            row.side = 1 - row.side;
        // The number stays and the currency changes: 100 in the old currency becomes 100 in the
        // new one, with its zł at the new rate.
        if (now.currency != before.currency && row.currency == before.currency)
            row = inCurrency(row, now.currency, now.rate);
    }
    std::map<qint64, Payment> paid; // by the rule alone
    std::set<qint64> proposed{0}; // new rows, and those whose form is another one now
    for (Payment &row : payments) {
        const bool isByRule = isPaidByRule(row, before, cash);
        const bool isFormProposed = row.paid.form == before.form && !row.isTyped(Payment::FormTyped);
        // Open rows take the new form if theirs was proposed. A paid one does so if the form alone
        // had paid it, and then it is opened: from cash to another form the payment disappears.
        const bool takesForm = now.form != 0 && now.form != before.form && isFormProposed
            && (row.isOpen() || (isByRule && (cash.isNew || row.isTyped(Payment::PaidByForm))));
        if (row.due == before.due && !row.isTyped(Payment::DueTyped))
            row.due = now.due;
        if (takesForm)
            proposed.insert(row.id);
        else if (isByRule)
            paid[row.id] = row;
        else
            continue;
        // Opened for the time of `align`, which shifts amounts between open instalments. The
        // payment itself waits in `paid`, unless the row takes another form.
        row.paid = {.form = takesForm ? now.form : row.paid.form, .document = row.paid.document};
        if (takesForm)
            row.typed &= ~Payment::PaidByForm;
    }
    payments = align(payments);
    for (Payment &row : payments) {
        const auto stays = paid.find(row.id);
        const bool isRefund = SignOfSide(0, row) * sumToPay(payments, row.currency).foreign.sign() < 0;
        // A row paid by the rule before is paid again. Of the others, a new row or one with a
        // newly taken form is paid if that form is cash, the document has a date, it is no refund
        // and nothing was left open on purpose.
        if (stays != paid.end())
            row.paid = stays->second.paid;
        else if (isLeftOpen || !proposed.contains(row.id) || !row.isOpen() || row.paid.form != cash.form
                 || cash.form == 0 || !now.issued.isValid() || isRefund)
            continue;
        // Where the rate of the instalment didn't change, the payment keeps the rate it had.
        if (stays == paid.end() || row.rate != stays->second.rate)
            row.paid.rate = row.rate;
        // If 100 was paid by form and the document now asks for 120, `align` has raised the open
        // row to 120, and 120 is paid on the document's day.
        row.paid.amount = row.toPay;
        row.paid.date = now.issued;
        if (stays == paid.end())
            row.typed |= Payment::PaidByForm;
    }
    return payments;
}

Payments droppedFrom(const Payments &left, const Payments &now, QDate proposedDue)
{
    Payments dropped;
    for (const Payment &payment : left) {
        const auto same = sameIn(now, payment);
        const bool isHis = payment.isTyped()
            || (payment.isPaid() ? !payment.isTyped(Payment::PaidByForm) : payment.due != proposedDue);
        const bool isOneOfSeveral = std::ranges::count_if(left, &Payment::isOpen) > 1;
        // A vanished row counts if it was his, a paid one if its currency changed. An open one
        // counts if it was his, stood beside other open ones and has another amount now; a single
        // one simply follows the total.
        if (same == now.end()      ? isHis
                : payment.isPaid() ? payment.currency != same->currency
                                   : isHis && isOneOfSeveral && payment.toPay.foreign != same->toPay.foreign)
            dropped.push_back(payment);
    }
    return dropped;
}

/// As they are in the file, which knows no units.
static Payments withoutUnits(Payments payments)
{
    // The file doesn't return units, so without this step a rate with a unit of 100 would look
    // like a change made by somebody else.
    for (Payment &payment : payments)
        payment.rate.unit = payment.paid.rate.unit = payment.before.rate.unit = 1;
    return payments;
}

void FollowingPayments::begin(const Payments &stored, const ProposedTerms &terms)
{
    m_left = m_followed = stored;
    m_then = m_now = terms;
    m_isDueTyped = m_dueForAll = false;
}

Payments FollowingPayments::follow(const Payments &stored, const ProposedTerms &now, const CashRule &cash,
                                   const AlignPayments &align)
{
    // Rows that differ from the last result were changed elsewhere, so they become the new
    // starting point, together with the terms of the last call.
    if (withoutUnits(stored) != withoutUnits(m_followed)) {
        m_left = stored;
        m_then = m_now;
        m_dueForAll = false;
    }
    m_dueForAll |= std::exchange(m_isDueTyped, false);
    m_now = now;
    // Reckoned from m_left: if a total of 100 is mistyped as 10 and then corrected, the
    // instalments divided before come back.
    Payments payments = followDocument(m_left, m_then, now, cash, align);
    if (m_dueForAll && now.due != m_then.due)
        for (Payment &payment : payments)
            payment.due = now.due;
    // A new row is reckoned with id 0 in each call. If m_left holds row 5 and the last call led to
    // a stored row 9, the new row takes 9, so it stays the same row in the file.
    for (const Payment &row : stored) // new ones were there the last time
        if (const auto added = std::ranges::find(payments, 0, &Payment::id);
            added != payments.end() && sameIn(m_left, row) == m_left.end())
            added->id = row.id;
    return payments;
}
