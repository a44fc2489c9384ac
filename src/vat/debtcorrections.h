#pragma once

#include "ledger/baddebts.h"
#include "ledger/vatstatus.h"
#include <map>

/// The corrections of VAT on unpaid purchases that belong into one declaration: rows of the VAT register by the "@I" of
/// their entry.
struct DebtCorrections {
    DeclarationPeriod period;
    std::map<int, std::vector<VatRow>> rows;
    bool changed = false; ///< the register has others

    Currency vat() const; ///< all of it; below 0 lowers what is deducted
    bool increased() const; ///< some is deducted again
};

/// A purchase whose register rows are typed: its user has to correct it.
struct ManualCorrection {
    QDate entered;
    QString number;
    QString contractor;
    int lp = 0;
};

struct DebtsOfYear {
    std::vector<DebtCorrections> periods; ///< those since 2013
    std::vector<ManualCorrection> manual;
};

/// Reckons the corrections of the current firm for its open declarations, the oldest first, from the payments of its
/// purchases. A firm that makes them itself gets none. Writes nothing.
DebtsOfYear CorrectVatForBadDebts(std::span<const DeclarationPeriod> open);

/// Puts them into the VAT register in place of those that are there; a part of the caller's transaction.
void StoreDebtCorrections(const DebtCorrections &corrections);

/// Says that there are such purchases, and lists them in the desktop's editor when the user wants that.
void ReportManualVatDebtCorrections(const std::vector<ManualCorrection> &manual);
