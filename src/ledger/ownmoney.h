#pragma once

#include "base/exchange.h"
#include <QDate>
#include <QString>
#include <map>
#include <set>
#include <vector>

/// What a receipt or payout changed at a desk or account in a foreign currency, and what that is worth by its rate.
struct CurrencyMove {
    DualAmount received, paid;
};

/// What the money of each payout had cost in zł when it was received. It leaves in the order in which it came; what was
/// never received costs what it is worth.
std::vector<Currency> costsInOrder(const std::vector<CurrencyMove> &moves);

/// Money in a foreign currency that left the firm: sold, exchanged, taken out, or paid for something.
struct MoneyOut {
    int item = 0; ///< of the cash or bank report
    QDate date;
    QString number, place, currency;
    DualAmount paid;
    Currency cost;

    Currency difference() const { return paid.pln - cost; } ///< above 0 it gained
};

/// Of these days, where it gained or lost something that stands in no internal document.
std::vector<MoneyOut> moneyWithDifference(QDate from, QDate to);

/// The differences of such money by the internal document that has them, or that covers their day.
struct MoneyDifferences {
    Currency booked, reckoned;
};
std::map<int, MoneyDifferences> moneyByDocument();

/// What internal documents have of these differences, before receipts or payouts change: the money of a payout in
/// March had cost what it was worth in February. Tells afterwards which documents are to be made anew.
class BookedMoneyDifferences {
public:
    BookedMoneyDifferences() : m_before(moneyByDocument()) { }
    void tellWhatChanged(const std::set<int> &except = {}) const; ///< documents that are told of anyway

private:
    std::map<int, MoneyDifferences> m_before;
};
