#pragma once

#include "base/row.h"
#include "core/detailrows.h"
#include "vat/declarationrow.h"

// Declarations as VAT7 and VAT12 keep them. Both come as `Vat7Figures` or `Vat12Figures`, which decide on the table.

template <typename Figures> DeclarationRow<Figures> declarationOf(const Row &row);
/// Those of the current firm that a condition on their columns chooses, the oldest first.
template <typename Figures>
std::vector<DeclarationRow<Figures>> storedDeclarations(const QString &condition, const QVariantList &values);

/// All amounts, and which of them were typed over.
template <typename Figures> ColumnValues amountsOf(const DeclarationRow<Figures> &declaration);
/// Writes a declaration with these values beside its period and amounts.
template <typename Figures>
void storeDeclaration(const DeclarationRow<Figures> &declaration, const ColumnValues &others = {});

/// Tells the user when the first declaration of the next year is closed and took over another surplus than this last
/// one of its year carries on.
void warnOfNextYear(const Vat7Row &last);
