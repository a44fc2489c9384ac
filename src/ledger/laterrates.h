#pragma once

#include "data/currencies.h"
#include <QStringList>

/// A stored entry, or item of a report in a foreign currency, that took an earlier day's rate because its own day had
/// none, which came after it.
struct LaterRate {
    int id = 0;
    QString number;
    DayRate taken, ofDay;

    QString text() const; ///< "4,2278 z 09-01-2015, a jest już 4,3100 z 19-01-2015"
};

/// Those of a period, by day. One whose user typed or chose a rate isn't among them, nor one that was stored again
/// since the rate came.
std::vector<LaterRate> laterRates(QDate from, QDate to);
std::optional<LaterRate> laterRateOf(int entry);

/// The same of money. Its rate doesn't say where it comes from, so it is one that the table had by then.
std::vector<LaterRate> laterRatesOfMoney(QDate from, QDate to);
std::optional<LaterRate> laterRateOfItem(int item);

/// For who closes a period with such entries, or such money; "" when there is nothing to tell.
QString doubtAboutLaterRates(QDate from, QDate to);
QString doubtAboutLaterRatesOfMoney(QDate from, QDate to);
