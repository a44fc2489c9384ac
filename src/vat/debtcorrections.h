#pragma once

#include "entries/vatstatus.h"
#include "vat/baddebts.h"
#include <map>
#include <set>

/// The corrections of VAT on unpaid purchases that belong into one declaration: rows of the VAT register by the "@I" of
/// their entry.
struct DebtCorrections {
    DeclarationPeriod period;
    std::map<int, std::vector<VatRow>> rows;
    std::map<int, std::vector<VatRow>> stored; ///< those that the register has

    bool changed() const { return rows != stored; }
    Currency vat() const; ///< all of it; below 0 lowers what is deducted
    bool increased() const; ///< some is deducted again
    bool operator==(const DebtCorrections &) const = default;
};

struct DebtsOfYear {
    std::vector<DebtCorrections> periods; ///< those since 2013
    std::set<int> manual; ///< purchases whose register rows are typed: their user has to correct them
    bool operator==(const DebtsOfYear &) const = default;
};

/// Reckons the corrections of the current firm for its open declarations, the oldest first, from the payments of its
/// purchases. What changed since closed ones corrected it is in the first open one after them. A firm that makes them
/// itself gets none. Writes nothing.
DebtsOfYear CorrectVatForBadDebts(std::span<const DeclarationPeriod> open);

/// Puts them into the VAT register in place of those that are there; a part of the caller's transaction.
void storeDebtCorrections(const DebtsOfYear &debts);

/// Tells which corrections are no longer in the register, after they were stored.
void reportRemovedVatDebtCorrections(const DebtsOfYear &debts);
/// Says that there are purchases to correct by hand, and lists them in the desktop's editor when the user wants that.
void ReportManualVatDebtCorrections(const std::set<int> &manual);
