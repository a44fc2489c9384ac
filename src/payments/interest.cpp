/*
 * Reckons how late a payment is and what interest it bears. A LateInterest does the work on dates
 * once: it divides the late days into stretches of one rate, and `on` then applies these to an
 * amount. CalcLateInterest does both for a single amount.
 */
#include "payments/interest.h"

#include "base/dates.h"
#include <algorithm>

static QDate movedPastFreeDays(QDate due, FreeDays freeDays)
{
    return freeDays == FreeDays::None ? due : ShiftToWorkingDay(Shift::Forward, freeDays == FreeDays::Sundays, due);
}

int DaysLate(QDate due, QDate paid, FreeDays freeDays)
{
    if (!due.isValid() || !paid.isValid())
        return 0;
    return std::max(int(movedPastFreeDays(due, freeDays).daysTo(paid)), 0);
}

const InterestRate *rateOn(std::span<const InterestRate> rates, QDate day)
{
    const auto inForce = std::find_if(rates.rbegin(), rates.rend(), [day](const InterestRate &rate) {
        return DateInPeriod(day, rate.from, rate.to);
    });
    return inForce == rates.rend() ? nullptr : &*inForce;
}

static Currency percentOn(std::span<const InterestRate> rates, QDate day)
{
    const InterestRate *rate = rateOn(rates, day);
    return rate ? rate->percent : Currency();
}

/// The first day after `day` on which a rate begins or has ended, at most `last` + 1.
static QDate nextChange(std::span<const InterestRate> rates, QDate day, QDate last)
{
    QDate next = last.addDays(1);
    for (const InterestRate &rate : rates)
        for (const QDate change : {rate.from, rate.to.isValid() ? rate.to.addDays(1) : QDate()})
            if (change > day)
                next = std::min(next, change);
    return next;
}

LateInterest::LateInterest(const InterestRules &rules, QDate due, QDate paid)
    : m_days(DaysLate(due, paid, rules.freeDays))
{
    if (m_days == 0)
        return;
    // Counting starts on the day after the moved due date and includes the day of payment. Due on
    // 1 March and paid on the 11th, the stretch runs from the 2nd to before the 12th: 10 days.
    for (QDate from = movedPastFreeDays(due, rules.freeDays).addDays(1), to; from <= paid; from = to) {
        const Currency percent = percentOn(rules.rates, from);
        to = from;
        // Neighbouring periods with the same percent are joined, so that they are rounded once.
        do
            to = nextChange(rules.rates, to, paid);
        while (to <= paid && percentOn(rules.rates, to) == percent);
        m_stretches.push_back(percent.raw() * from.daysTo(to));
    }
}

Currency LateInterest::on(Currency amount) const
{
    Currency interest;
    // For 1000 at 10% over 73 days this gives 1000 × 10 × 73 / 36500 = 20.
    for (const qint64 stretch : m_stretches)
        interest += amount.share(stretch, 100 * Currency::scale * 365, 2);
    return interest;
}

Currency CalcLateInterest(const InterestRules &rules, Currency amount, QDate due, QDate paid)
{
    return LateInterest(rules, due, paid).on(amount);
}
