#pragma once

#include "vat/declarationrow.h"

/// What the share of taxed sales of a year changes in the VAT that was deducted in it by an earlier one, from purchases
/// for taxed and exempt sales. It is known when the year is over, and belongs into the first declaration of the next.
struct ShareCorrection {
    QList<Currency> taken; ///< the other shares, in percent
    Currency assets, others; ///< of the VAT on fixed assets and on all else; below 0 it is given back

    bool operator==(const ShareCorrection &) const = default;
};
ShareCorrection correctionByShare(std::span<const Vat7Row> year, Currency share);

/// For who closes that first declaration without the correction, or with one that was typed before the sales or
/// purchases of the year changed; "" when it is right. `ofSold` is typed together with it: that of sold assets.
QString doubtAboutShareCorrection(const Vat7Row &closing, Currency ofSold = {});
