#pragma once

#include "internal/document.h"
#include <optional>

// Costs of purchases that weren't paid in time are taken back, and return when they are paid. Functions of values.

/// The purchase whose costs are corrected. With its corrections it is one group.
struct UnpaidPurchase {
    int id = 0;
    QDate entered, issued;
};

/// An instalment of the group.
struct GroupInstalment {
    int entry = 0;
    int side = 1; ///< 1 is paid by the firm
    Currency toPay, paid;
    QDate due, paidOn;
};

QDate overdueFrom(const UnpaidPurchase &purchase, QDate due);

struct OverdueShare {
    Currency overdue, whole; ///< of what the group asks for; 0 of 1 when nothing is overdue
    std::optional<int> upTo; ///< the first later entry that raises the amount and stays out, with those behind it
};
/// At the end of the period, from the instalments in the order of their entries.
OverdueShare overdueShare(const UnpaidPurchase &purchase, const std::vector<GroupInstalment> &instalments, QDate to);

/// What the position of a correction says of its purchase: "FZ 7 z 10-01-2014 (JEŻ)".
QString correctedPurchase(const QString &number, QDate entered, const QString &contractor);

/// What the new document corrects: below 0 takes costs back.
Currency costCorrection(Currency cost, const OverdueShare &share, Currency correctedBefore);
