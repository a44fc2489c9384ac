#pragma once

#include "cash/currentcash.h"
#include <array>

/// The period that a report covers: it lies in the period of work, and no other report of the desk or account has it.
class ReportPeriods {
public:
    explicit ReportPeriods(const CurrentCash &cash) : tblKasa(cash.tblKasa) { }

    void offerPeriodOfToday();
    void propose(bool raise);
    void typed(bool from);
    void checkOverlap();
    void refuseOverlap() const;

private:
    static void keepInPeriod(Field &end);

    QzTable &tblKasa;
    std::array<QDate, 3> m_keptPeriod; ///< of work, with its working day before: the user wants reports of that period
};
