#pragma once

#include "pit/contributions.h"
#include <set>

// The register of an owner's insurance contributions: what is due for each month, and his payments (ZUSOWNER).

/// "Typ"
enum ContributionType { SocialInsurance = 51, HealthInsurance = 52, LabourFund = 53 };
/// "Rodzaj"
enum class ContributionRow { Payment, Due };

/// What was paid from a day to another, whichever months it was for.
Contributions contributionsPaid(int owner, QDate from, QDate to);

/// What is still to be paid for the month of a declaration (PIT5, PIT28), which itself says what is deducted in it:
/// often the payments for the month before. Without a register, what was typed there stays, but for a quarter, which is
/// paid month by month.
Contributions contributionsToPay(const Row &owner, const Row &declaration);

/// Payments for the month of a declaration that the register has: `contributionsToPay` leaves them out.
Contributions contributionsRecorded(const Row &owner, const Row &declaration);

/// The kinds that he pays, by his card.
QList<int> contributionTypesOf(const Row &owner);

/// Makes the rows of what is due for the months that begin from `first` to `last`. Those that are there already stay
/// unless `overwrite`. All or nothing. `quiet` as in `contributionsDue`.
void ComputeZusContributions(const Row &owner, QDate first, QDate last, bool overwrite, bool quiet = false);

/// Takes back what was reckoned for months behind `closed` and is still to be paid, unless it was typed over. Answers
/// which months these are, to be reckoned anew when the owner's card has changed.
std::set<QDate> dropUnpaidContributions(const Row &owner, QDate closed);

/// Counts all payments for a month and kind in the row of what was due then: its "Paid" and "Saldo".
void allocatePayments(int owner, int year, int month, int type);
