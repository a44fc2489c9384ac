#pragma once

#include "tax/taxpayer.h"

/// A firm as its declarations name it, a natural person by its first owner. A firm without a tax office is
/// printed so, with a warning, and one whose NIP isn't its owner's is told of. Throws for a natural person without an
/// owner.
Taxpayer firmTaxpayer(int firm);
Taxpayer currentTaxpayer(); ///< the current firm
/// An owner as he declares his own taxes; warns when he has no tax office.
Taxpayer ownerTaxpayer(int owner);

/// The tax office of a firm or an owner by his row with its lookups, as the list has it or in full; "" without one.
QString taxOfficeName(const Row &row, bool inFull);

// The same of an owner, by his row with its lookups, for what he declares himself.

QString OwnerTaxOfficeName(const Row &owner); ///< warns when he has none
QString OwnerTaxOfficeCode(const Row &owner);
QString OwnerVoivodeshipName(const Row &owner); ///< where he lives
