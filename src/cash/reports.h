#pragma once

#include "cash/closedreports.h"
#include "cash/reportperiods.h"

/// Reports of cash desks and bank accounts: what a new one starts with, and what is checked, numbered and balanced with
/// each that changes.
class CashReports {
public:
    CashReports(const CurrentCash &cash, ClosedReports &closed, ReportPeriods &periods)
        : m_cash(cash), m_closed(closed), m_periods(periods), tblKasa(cash.tblKasa), tblKP(cash.tblKP),
          tblKasy(cash.tblKasy)
    {
    }
    void bind();

private:
    void begin();
    void followCurrency(int ofDesk); ///< or account
    void deskChanged();
    void check();
    void number();
    void noteSeries();
    void confirmDelete();

    const CurrentCash &m_cash;
    ClosedReports &m_closed;
    ReportPeriods &m_periods;
    QzTable &tblKasa, &tblKP, &tblKasy;
    TNr m_numbers;
    QList<std::pair<int, int>> m_series; ///< desks and accounts whose balances change with the report being written
};
