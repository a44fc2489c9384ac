#pragma once

#include "base/currency.h"
#include <QDate>
#include <span>
#include <vector>

/// A yearly rate of late-payment interest (ODSETKI) and the days on which it is in force.
struct InterestRate {
    QDate from;
    QDate to; ///< null: open
    Currency percent;
};

/// "DniWolneOdsetki": which due dates wait for the next working day.
enum class FreeDays { None, Sundays, Weekends }; // holidays with either of the last two

/// How interest is reckoned: the rates of one kind, statutory or tax, in the order of their table (where two overlap,
/// the later one holds), and the free days. Make it anew when the table changes.
struct InterestRules {
    std::span<const InterestRate> rates;
    FreeDays freeDays = FreeDays::None;
};

/// The rate in force on a day; nothing for a day without one.
const InterestRate *rateOn(std::span<const InterestRate> rates, QDate day);

/// Whole days from the due date, moved past free days, to the payment; 0 when it came in time or a date is missing.
int DaysLate(QDate due, QDate paid, FreeDays freeDays);

/// Interest on `amount` on a year of 365 days, each stretch of one rate rounded to the grosz. Days without a rate bear
/// none.
Currency CalcLateInterest(const InterestRules &rules, Currency amount, QDate due, QDate paid);

/// Interest on many amounts that were due and paid on the same days; see `CalcLateInterest`.
class LateInterest {
public:
    LateInterest(const InterestRules &rules, QDate due, QDate paid);
    int days() const { return m_days; } ///< see `DaysLate`
    Currency on(Currency amount) const;

private:
    int m_days;
    std::vector<qint64> m_stretches; ///< of one rate: its percent, raw, times its days
};
