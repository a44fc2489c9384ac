#pragma once

#include "base/currency.h"
#include <optional>

// The figures of the annual return PIT-36L that follow from the year's December settlement.

struct Pit36lYear {
    Currency incomeLeft; ///< after the deductions from income
    Currency additions; ///< what raises the tax base
    Currency base; ///< whole zloty, not below 0
    Currency tax; ///< on the base, less the tax paid abroad, not below 0
    Currency foreignTax;
    Currency taxLeft; ///< after the deductions from the tax
    Currency inventoryTax; ///< lump-sum tax on what was left of a closed business; the return has it until 2010
    bool simplifiedAdvances = false; ///< then `tax` holds the sum of the advances, not the tax on the base
    // As the taxpayer confirms them before printing
    Currency advancesDue;
    Currency advancesPaid;
    int year = 2014; ///< until 2004 the tax is rounded to tens of grosze, until 2006 the advances paid aren't
};

struct Pit36lFigures {
    Currency taxableIncome;
    Currency computedTax; ///< 19% of the base, before the tax paid abroad is taken off
    Currency tax;
    Currency taxDue; ///< whole zloty, but see `year`
    Currency taxAboveAdvances, advancesAboveTax; ///< one of them is 0
    Currency advancesPaid; ///< whole zloty
    Currency toPay, overpaid; ///< one of them is 0
};

Pit36lFigures pit36lFigures(const Pit36lYear &year);

/// The settlement of one month, for the list of advances.
struct Pit36lMonth {
    Currency advance;
    bool quarterly = false;
    bool simplified = false; ///< the advance is a fixed one, which the return leaves out
};
/// The advance that the return lists for a month, 1 to 12: nothing for a month without one. A zero is only listed where
/// an advance falls due.
std::optional<Currency> listedAdvance(int month, const Pit36lMonth &settled);
