#pragma once

#include "pit/taxyear.h"
#include "tax/declaration.h"

// The last row of an owner's year settles it: what his annual return says beside the row.

inline constexpr int firstYearWithDecember = 2012; ///< before, November's advance was paid for December, too

/// "PIT-5LK": the kind of a row, with "K" when it is a quarter's.
QString Pit5FormName(const Row &pit5);
QString Pit28FormName(const Row &pit28);

/// What the rows of the year say that he paid in advance: without the last one, for which `last` is taken. Up to 2011
/// it was paid in the amount of the one before.
Currency SumOfAdvances(const TaxYear &year, const Row &december, Currency last);

/// The same with what the owner states otherwise. That is kept until it agrees with the rows again.
Advances statedAdvances(const TaxYear &year, const Row &december);
void keepStatedAdvances(const TaxYear &year, const Row &december, const Advances &stated);
/// Of the lump sum only what was paid can be stated.
Currency statedPayments(const Row &pit28);
void keepStatedPayments(const Row &pit28, Currency paid);

/// The attachments PIT/B that his businesses and partnerships of the year need.
int pitbCount(const std::vector<IncomeSource> &sources, int year);

/// What the annual return and its attachments are printed and sent from. `december` is the current row of PIT5 or PIT28
/// with its calculated fields.
Declaration annualDeclaration(const Row &december);
