#include "payments/summary.h"

#include <algorithm>

/// What the rows of a document ask for and brought, above 0 what the firm receives.
struct Sums {
    DualAmount toPay, paid, booked;
    bool hasBooked = false;
};

static Sums sumPayments(const Payments &payments, int vatCurrency)
{
    Sums sums;
    for (const Payment &payment : payments) {
        // VAT that is paid in zł is no part of the amount in the document's currency.
        const auto counted = [&](DualAmount amount) {
            if (vatCurrency != 0 && payment.currency == vatCurrency)
                amount.foreign = 0;
            return payment.side == 0 ? amount : -amount;
        };
        sums.toPay += counted(payment.toPay);
        sums.paid += counted(payment.paid.amount);
        if (payment.isBooked()) {
            sums.booked += counted(payment.paid.amount);
            sums.hasBooked = true;
        }
    }
    return sums;
}

static PaymentSummary::CashMark cashMark(const Sums &sums, const PaidDocument &document, Currency exchangeDifference)
{
    using enum PaymentSummary::CashMark;
    const DualAmount &booked = sums.booked;
    const bool twoCurrencies = document.vatCurrency != 0;
    const bool all = twoCurrencies
        ? booked.foreign == sums.toPay.foreign && booked.pln - exchangeDifference == sums.toPay.pln
        : booked.foreign == document.amount.foreign;
    if (!sums.hasBooked)
        return None;
    return all ? Fully : (twoCurrencies ? booked.pln : booked.foreign).isZero() ? None : Partly;
}

PaymentSummary summarizePayments(const PaidDocument &document, const Payments &payments, const InterestRules &interest)
{
    PaymentSummary summary;
    for (const Payment &payment : payments) {
        const QDate paid = payment.paid.date;
        const int sign = SignOfSide(0, payment);
        summary.roznicaKurs += payment.exchangeDifference * sign;
        summary.odsetki += CalcLateInterest(interest, payment.toPay.pln, payment.due, paid) * sign;
        summary.dniZwloki = std::max(summary.dniZwloki, DaysLate(payment.due, paid, interest.freeDays));
        summary.terminowy |= paid != document.issued;
    }
    const Sums sums = sumPayments(payments, document.vatCurrency);
    summary.doZaplaty = (document.vatCurrency != 0 ? sums.toPay : document.amount) - sums.paid;
    summary.doZaplaty.pln += summary.roznicaKurs;
    summary.kasaBank = cashMark(sums, document, summary.roznicaKurs);
    return summary;
}

bool HasOverdueUnpaid(const Payments &payments, QDate today)
{
    return std::ranges::any_of(payments, [today](const Payment &p) {
        return p.side == 0 && !p.isPaid() && DaysLate(p.due, today, FreeDays::None) > 0;
    });
}

bool HasPaidLate(const Payments &payments)
{
    return std::ranges::any_of(payments, [](const Payment &p) {
        return p.side == 0 && p.isPaid() && DaysLate(p.due, p.paid.date, FreeDays::None) > 0;
    });
}
