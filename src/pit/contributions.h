#pragma once

#include "base/row.h"
#include "tax/incometax.h"
#include <functional>

// What an owner pays for his social and health insurance, and what of it lowers his taxes.

/// Percentages and bases of a month, as the calculation parameters have them. Rates are whole: of firm and employee.
struct ContributionRates {
    Currency pension, disability, sickness, accident, health, healthDeducted, labourFund;
    Currency pensionBase, sicknessBase, healthBase;
    Currency reducedPensionBase, reducedSicknessBase; ///< of who begins a business, while his card says so
};

struct Contributions {
    Currency social; ///< deducted from income
    Currency health;
    Currency healthDeducted; ///< the part that is deducted from the tax
    Currency labourFund;

    Contributions &operator+=(const Contributions &other);
    bool operator==(const Contributions &) const = default;
};

/// For one month, each contribution rounded by itself. `owner` is a row of OWNERS.
Contributions reckonContributions(const Row &owner, const ContributionRates &rates);

/// Of the month that holds the day, by the calculation parameters; `quiet` as in `TdtmParam::ParamAtDate`.
ContributionRates contributionRates(QDate month, bool quiet = false);
Contributions contributionsDue(const Row &owner, QDate month, bool quiet = false);

/// Whether what the owner deducts from then on are the payments that he keeps in a register (ZUSOWNER).
bool UsesZusRegisterAt(const Row &owner, QDate day);
/// What he deducts in a month, given by its first day: what he paid then, or by his settings what was due for it or for
/// the month before. `due` is `contributionsDue`, or remembers what that answered.
Contributions contributionsDeducted(const Row &owner, QDate month,
                                    const std::function<Contributions(QDate month)> &due);
