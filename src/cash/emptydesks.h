#pragma once

#include "cash/currentcash.h"
#include <map>

/// Tells when more goes out of a cash desk or an account than there is.
class EmptyDesks {
public:
    explicit EmptyDesks(const CurrentCash &cash) : m_cash(cash), tblKP(cash.tblKP) { }

    void note(); ///< what there is, before an item changes
    void warn() const; ///< of a new item
    void tell(); ///< of a later report, after the item changed

private:
    using Balances = std::map<int, Currency>; ///< at the end of a desk's reports, by their keys
    static Balances balancesOf(const CashReport &report);

    const CurrentCash &m_cash;
    QzTable &tblKP;
    Balances m_before;
};
