#pragma once

#include "base/columns.h"
#include "tax/incometax.h"
#include <optional>

// The monthly or quarterly advance on the tax of business and rental income, by the scale (PIT-5) or at 19 % (PIT-5L).
// Amounts are called as their columns. Most exist twice: of the month, and from the beginning of the year.

/// Income or loss of a source.
struct Pit5Result {
    Currency przychod, koszty, dochod, strata;

    bool operator==(const Pit5Result &) const = default;
};

/// What the owner enters, or other modules for him.
struct Pit5Entered {
    Currency S_zwolniony, S_straty; ///< exempt income, losses of former years
    Currency O_spoleczne, O_spoleczne_art26, O_odliczenia; ///< social insurance, other deductions from income
    Currency O_ub_lata, O_wydatki, O_inne, O_obnizka, O_premia, O_zwolniony;
    Currency P_zwiekszenie; ///< raises the base
    Currency L_zdrowotne, L_zdrowotne_art27, L_art27g; ///< health insurance, reliefs from tax
    Currency L_inwest, L_uczniowie, L_inne;
    Currency C_decyzja; ///< advances waived by the tax office

    Pit5Entered &operator+=(const Pit5Entered &other);
    bool operator==(const Pit5Entered &) const = default;
};

struct Pit5Row {
    TaxPeriod period;
    bool linear = false; ///< "@PIT5L"

    Pit5Result D0, N0, R0; ///< of the month: business, rental, both. Revenue and costs of D0 and N0 are entered.
    Pit5Entered own; ///< of the month
    Currency T0_opp2007; ///< 1 % for a public-benefit organisation, as asked for
    std::optional<Currency> Podatek_zagr; ///< tax paid abroad this year; nothing: as in the row before
    std::optional<Currency> T0_Rpodatek; ///< value of the liquidation inventory
    Currency T0_Rwskaznik; ///< its rate in percent

    Pit5Result D, N, R; ///< from here on all is reckoned
    Pit5Entered total; ///< of the year, as far as each can be used
    Currency S_dochod, O_dochod, P_podstawa, P_podatek;
    Currency Z_po_odlicz, Z_poprz_mies, Z_miesiac, Z_suma;
    Currency C_poprz_dekl, C_nin_dekl;
    Currency T0_Rdochod, T0_remanent, T_zaliczka;
    std::optional<Currency> T_remanent;
    Currency T_do_zaplaty, T_opp2007;
    Currency KwotaUpr;
};

/// All amounts but the optional ones.
ColumnAmounts columnsOf(Pit5Row &row);

/// What the earlier rows of the year hand over.
struct Pit5PriorSums {
    RevenueAndCosts business, rental; ///< from January, with the row's own month: see `ownersIncome`
    Pit5Entered entered;
    Currency C_nin_dekl;
    Currency Z_suma; ///< of the row before
    Currency Podatek_zagr; ///< of the row before
};

/// From the earlier rows of the year and kind, in order. The two incomes are reckoned by `ownersIncome`.
Pit5PriorSums LoadPit5PriorSums(std::span<const Pit5Row> earlier, const RevenueAndCosts &business,
                                const RevenueAndCosts &rental);

struct Pit5Owner {
    RateLimit limit = RateLimit::None;
    bool allowance = false; ///< "Kwota_wolna"
    Currency fixedAdvance; ///< "KwotaUpr", the monthly advance of the simplified method; 0: not used
};

/// `scale` is that of the last day of the row's month.
Pit5Row CalculatePit5(Pit5Row row, const Pit5PriorSums &prior, const Pit5Owner &owner, const TaxScale &scale);

/// Until 2006 each month was declared.
constexpr bool isPit5Filed(int year)
{
    return year <= 2006;
}
/// How many firms a declaration lists. The others go on to attachments PIT-5/A, which list so many businesses and as
/// many rentals.
struct Pit5Room {
    size_t businesses, rentals;
};
Pit5Room pit5Room(int year, bool linear);
constexpr size_t pit5aRoom = 6;
/// The attachments that so many firms need.
int pit5aAttachments(const Pit5Room &room, size_t businesses, size_t rentals);

/// Up to 2011 the advance for December was paid with the one for November. The reminder and its number among the
/// messages that can be switched off.
struct DecemberNotice {
    int number;
    QString text;
};
std::optional<DecemberNotice> DecemberAdvanceNotice(const Pit5Row &row);
