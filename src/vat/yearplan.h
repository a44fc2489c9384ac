#pragma once

#include "entries/vatperiods.h"
#include "vat/declarationrow.h"

/// The declarations of a year as they shall be. Those that are due and missing are new, of another kind than the firm
/// declares now they change; open ones of months that belong to a quarter now are no longer due.
struct Vat7Year {
    std::vector<VatPeriod> periods; ///< of the firm's VAT status
    std::vector<Vat7Row> stored; ///< as they were found
    std::vector<Vat7Row> rows, noLongerDue;
    QStringList contradictions; ///< between what was closed or typed and how the firm declares now

    std::vector<DeclarationPeriod> open() const;
};

Vat7Year planYear(int year, QDate until);
std::vector<Vat7Row> declarationsOf(int year); ///< as they are stored
/// Whether the firm owes this declaration: not for a time when it paid no VAT, unless its registers have some.
bool isOwed(const DeclarationPeriod &period, std::span<const VatPeriod> periods);
