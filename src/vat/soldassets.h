#pragma once

#include "vat/declarationrow.h"

/// A fixed asset that was sold while the VAT of its purchase still depends on what it is used for: 5 years from its
/// acceptance, 10 for real estate. What is left of them counts as used for sales like its own.
struct SoldAsset {
    QString name;
    Currency vat; ///< of its purchase
    Currency deducted; ///< the share of that, in percent
    int years = 5;
    int yearsLeft = 0; ///< with that of the sale
    bool isTaxed = true; ///< its sale

    Currency correction() const; ///< what may still be deducted; below 0 it is given back
};

/// Those of a period whose sale changes what was deducted of them.
std::vector<SoldAsset> soldAssets(const DeclarationPeriod &period);
Currency correctionBySales(const std::vector<SoldAsset> &sold);

/// For who closes the declaration of that period without their correction; "" when there is nothing to ask.
QString doubtAboutSoldAssets(const std::vector<SoldAsset> &sold, const Vat7Row &closing);
