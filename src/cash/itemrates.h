#pragma once

#include "cash/currentcash.h"
#include "currencies/currencies.h"

/// The day of the item being typed, the currency in which it settles, and the rate that follows from both.
class ItemRates {
public:
    explicit ItemRates(const CurrentCash &cash) : m_cash(cash), tblKP(cash.tblKP) { }

    void begin() { m_rate = {}; } ///< a stored item keeps its own
    void setDate(const QDateTime &date); ///< of a new item
    void dateTyped();
    void set();
    void takeNew(); ///< after rates were typed elsewhere
    void checkSettlementCurrency(int currency) const;

private:
    bool isTyped() const;

    const CurrentCash &m_cash;
    QzTable &tblKP;
    GivenRate m_rate; ///< of the item being typed
};

QString outsideReport(const CashReport &report); ///< what a date that it doesn't cover is answered with
