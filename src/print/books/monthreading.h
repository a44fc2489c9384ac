#pragma once

#include "print/html.h"
#include <QDate>
#include <functional>

/// Reads the books of some days month by month, under a progress where there are many `rows`. Answers the last day that
/// was read: an earlier one when the user broke it off.
QDate readMonths(QDate first, QDate last, int rows, const QString &caption,
                 const std::function<void(QDate from, QDate to)> &read);

/// The same for a summary of the period of work. Answers what was read as its title names it.
Html readPeriodOfWork(const QString &caption, const std::function<void(QDate from, QDate to)> &read);
