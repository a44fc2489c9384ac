#pragma once

#include "base/currency.h"
#include "base/yearmonth.h"
#include <QString>
#include <array>
#include <map>

/// The write-offs that a user planned himself, by track and month. They outlive whatever leaves no room for them: a
/// sale that is undone, a value that was corrected for a while.
struct TypedPlans {
    std::array<std::map<TRokMiesiac, Currency>, 2> tracks;
    /// The same for internal documents of write-offs that were taken back, in months that the plan has no more; as in
    /// AMORTST.
    std::map<TRokMiesiac, int> documents;

    static TypedPlans fromText(const QString &text);
    QString toText() const; ///< as the asset's card keeps them: "2015-07=300;2015-07 P=250;2015-08 D=-17"
};
