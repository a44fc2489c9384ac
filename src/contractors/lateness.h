#pragma once

#include "contractors/interest.h"
#include <vector>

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
