#pragma once

#include "entries/vatrows.h"
#include <map>

// Since 2013 the VAT on a purchase is given back when the purchase stays unpaid for some months after it was due, and
// deducted again when it is paid after all. Nothing here writes: reckon a whole period, ask the user, then replace the
// period's correction rows in one transaction, so that a refusal leaves the registers as they were.

inline constexpr int leastDaysOfGrace = 90, mostDaysOfGrace = 150;
/// The day on which a purchase that is still unpaid is corrected.
QDate graceEnd(QDate due);

struct Instalment {
    Currency toPay;
    QDate due; ///< null: it is never overdue
    QDate paid; ///< null: it is not
    int side = 1; ///< 0 lowers what the firm owes
};

struct PeriodDays {
    QDate from, to;

    bool operator==(const PeriodDays &) const = default;
};

/// Whether an instalment of a purchase calls for corrections in any period. Most were paid in time, and never do.
bool mayBecomeBadDebt(const Instalment &instalment);
/// Whether an instalment of that side changes in the period what its document's VAT is corrected by: it stayed unpaid
/// for the days of grace, or was paid after that.
bool callsForCorrection(const Instalment &instalment, PeriodDays period, int side);
/// Whether what a closed declaration should have corrected is still to be done in this later period: the instalment
/// passed its deadline then, is unpaid, and `corrected`, the day of its document's last correction, is before that.
bool wasMissed(const Instalment &instalment, PeriodDays closed, PeriodDays period, QDate corrected);
/// The day from which an unpaid instalment takes back the cost of a purchase: 30 days after it was due, but not before
/// the cost was entered; of terms above 60 days, 90 days after that.
QDate costDeadline(QDate issued, QDate due, QDate entered);
/// The same as `callsForCorrection` for the costs of a purchase.
bool callsForCostCorrection(const Instalment &instalment, QDate issued, QDate entered, PeriodDays period);

/// Only purchases are corrected, and not those whose VAT is deducted when they are paid.
bool isCorrectedWhenUnpaid(EntryKind kind, int vatMode);
/// Whether something about the instalments of such an entry calls for a correction in that period. One whose register
/// rows are typed ("KorektaVAT") is for the user to correct.
bool isBadDebtCandidate(std::span<const Instalment> instalments, PeriodDays period);

/// What a purchase or a correction of it asks for, at the end of a period.
struct Debt {
    Currency whole;
    Currency overdue; ///< less what the seller still has to give back

    void add(Currency amount, bool isUnpaid, bool isOverdue);
    Debt &operator+=(const Debt &other);
    Currency takenBack() const; ///< the part of `whole` that is corrected: nobody owes less than nothing, or more
};

/// Documents that are one debt: a purchase and its corrections from `begin` up to `end`.
struct SharedDebt {
    std::size_t begin, end;
    Debt debt;
};
/// `documents` are a purchase and its corrections in the order of their keys. One that raises the price is a debt of
/// its own, which credit notes behind it lower. Where they leave less than nothing to pay, or more than was bought, it
/// is one with its neighbour.
std::vector<SharedDebt> debtsOf(std::span<const Debt> documents);

/// A purchase or a correction of it, without entries made after the period.
struct DebtDocument {
    std::vector<Instalment> instalments;
    std::vector<VatRow> rows; ///< its register rows but for corrections of bad debts
    std::vector<VatRow> corrections; ///< those, up to the end of the period, without the ones about to be replaced
    int entry = 0;
};

/// The rows that bring the VAT of a purchase and its corrections in line with what is unpaid at the end of a period, by
/// their entries.
std::map<int, std::vector<VatRow>> badDebtRows(std::span<const DebtDocument> documents, QDate periodEnd);
