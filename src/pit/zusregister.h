#pragma once

#include "pit/contributions.h"
#include <map>
#include <optional>

// The register of an owner's insurance contributions: what is due for each month, and his payments (ZUSOWNER).

/// "Typ"
enum ContributionType { SocialInsurance = 51, HealthInsurance = 52, LabourFund = 53 };
/// "Rodzaj"
enum ContributionRow { Payment, Due };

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
/// unless `overwrite`. All or nothing. Answers by how much the due of these months changed that were there already.
std::vector<std::pair<QDate, Contributions>> ComputeZusContributions(const Row &owner, QDate first, QDate last,
                                                                     bool overwrite);

/// What the register has as due for a month.
struct RegisteredDue {
    std::optional<Currency> social, health, labourFund;

    bool is(const Contributions &due) const; ///< as far as it has them
};
/// By owner and month, from that month on.
std::map<int, std::map<QDate, RegisteredDue>> registeredDue(QDate since);
/// Months of the period that the register has otherwise than the owner's card and the parameters ask for by now:
/// "Styczeń 2021: 1 000,00 zł, a powinno być 1 100,00 zł".
QStringList outdatedContributions(const Row &owner, QDate from, QDate to);

/// Counts all payments for a month and kind in the row of what was due then: its "Paid" and "Saldo".
void allocatePayments(int owner, int year, int month, int type);
