#pragma once

#include "cash/report.h"

/// Payments of ledger entries that no report has yet, for "Automatyczne KP" and "KW".
enum class BookableRange {
    Paid,
    Unpaid,
    Overdue,
    All
}; ///< "Zapłacone", "Niezapłacone", "Przeterminowane", "Nierozliczone"

struct BookablePayments {
    int side = 0;
    BookableRange range = BookableRange::Paid;
    bool ownForm = true; ///< only those in the form of the report's desk
    int form = 0; ///< else in this one; 0: in any
    bool ofReport = true; ///< of the paid ones, those whose day the report covers
    bool byNumber = false; ///< those whose document's number is like the parameter `:Number`
};
/// SQL over the payment "A" and its entry "B": what a report can take.
QString bookableCondition(const CashReport &report, const BookablePayments &wanted);
/// When payments are due, counted in weeks: this one, those before it, "dawniej", or any time.
enum class DueWeek { Any, This, OneAgo, TwoAgo, ThreeAgo, FourAgo, Earlier, Chosen };
std::pair<QDate, QDate> dueDays(DueWeek week, QDate today); ///< from Monday to Sunday; a null end is open

int countBookable(const CashReport &report, int side); ///< of those paid in its days

/// Asks before payments that somebody typed with their day get another one.
void askBeforeMovingTo(const QList<int> &payments, QDate day);

/// Books each of these payments as an item of its own, in the order of their days: a paid one keeps its amount, and its
/// day where the report covers it, an open one is paid now. One that can't be booked is told and left out. Answers
/// those that were.
QList<int> bookAutomatically(const CashReport &report, int side, const QList<int> &payments,
                             const std::function<bool(int done)> &goOn = {});
