#pragma once

#include "entries/vatregister.h"
#include "entries/vatstatus.h"

/// The sales of a year as they decide which part of the VAT on purchases for taxed and exempt sales is deducted.
struct YearSales {
    Currency taxed;
    Currency basicNet, basicVat; ///< at 22 and 23 %
    Currency middleNet, middleVat; ///< at 7 and 8 %
    Currency lowNet, lowVat; ///< at 3, 4 and 5 %
    Currency zeroNet; ///< at 0 %, and where the buyer settles the VAT
    Currency exportNet; ///< to the EU and beyond
    Currency exempt;
    Currency mixedNet, mixedVat; ///< purchases for taxed and exempt sales
};

YearSales sumYearSales(std::span<const RegisterRow> rows);

/// The share of taxed sales in whole percent, rounded up. Near the ends it counts as all or nothing: above 98 % as 100,
/// since 2011 only with less than 50 000 zł of VAT on mixed purchases, and below 2 % as 0.
Currency taxedShare(const YearSales &sales, int year);

/// The share that a declaration takes, and what to tell the user.
struct ShareChoice {
    enum class Say {
        Nothing,
        AskComputed, ///< the firm's settings say `share`: take `other`, the computed one, instead?
        KeptPrevious, ///< `share` is that of the period before, though `other` was computed
        NoneForYear, ///< none could be computed for the first period of the year
        AskSavePrevious, ///< none could be computed, `share` is that of the period before: save it in the settings?
    };
    Currency share;
    Say say = Say::Nothing;
    Currency other;

    bool operator==(const ShareChoice &) const = default;
};

/// `computed` is nothing when the year before has no VAT rows, `stored` when the firm's settings have no share for it,
/// `previous` for the first declaration of the year.
ShareChoice chooseTaxedShare(std::optional<Currency> computed, std::optional<Currency> stored,
                             std::optional<Currency> previous);

/// In whose "ProcSO" stands the share by which VAT is deducted in a year: that of the sales of the year before.
VatPeriod periodOfShareFor(std::span<const VatPeriod> periods, int year);

QString percent(Currency share); ///< "15%"

/// The firm's VAT periods with the share of a year written into them, in a new period when none starts in that year.
/// The share of a firm's first year, which it agreed with the tax office, stays: it moves to the year before. Throws
/// when later periods leave no room for one.
std::vector<VatPeriod> withTaxedShare(std::vector<VatPeriod> periods, int year, Currency share,
                                      bool isFirstYear = true);
