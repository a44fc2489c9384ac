#pragma once

#include "base/columns.h"
#include "tax/incometax.h"
#include <array>
#include <optional>

// The lump-sum tax on recorded revenue (PIT-28) of a month or a quarter. Amounts are called as their columns. Most
// exist twice: of the period (with a 0), and from the beginning of the year.

/// Amounts at the six rates of the lump sum: 3, 5.5, 8.5, 10, 17 and 20 %.
using ByRate = std::array<Currency, 6>;

Currency sumOf(const ByRate &amounts);

/// Revenue by the rate at which it is taxed.
struct Pit28Revenue {
    ByRate D{}; ///< of the owner's own business
    ByRate S{}; ///< of partnerships
    ByRate N{}; ///< of rental, only at 8.5 and 20 %
    ByRate A{}; ///< found by the tax office, taxed at raised rates

    ByRate R() const; ///< the recorded ones together
    Currency all() const { return sumOf(R()) + sumOf(A); }
    bool operator==(const Pit28Revenue &) const = default;
};

/// What the owner enters, or other modules for him.
struct Pit28Entered {
    Currency O_straty, O_spoleczne, O_spoleczne_art26,
        O_odliczenia; ///< off the revenue: losses, social insurance, others
    Currency O_odsetki, O_mieszk; ///< interest on loans, housing
    Currency L_dolicz, L_zdrowotne, L_zdrowotne_art27, L_odlicz, L_mieszk; ///< on and off the lump sum
    Currency T_zmniejsz, T_opp2007; ///< a donation, and 1 % for a public-benefit organisation

    Pit28Entered &operator+=(const Pit28Entered &other);
    bool operator==(const Pit28Entered &) const = default;
};

/// Amounts from abroad since January.
struct Pit28Foreign {
    std::optional<Currency> Przychody_zagr, Ryczalt_zagr, Podatek_zagr; ///< nothing: as in the row before
};

struct Pit28Row {
    TaxPeriod period;
    Pit28Revenue own; ///< of the period
    Pit28Entered entered; ///< of the period
    Pit28Foreign foreign;

    Pit28Revenue revenue; ///< from here on all is reckoned
    Pit28Entered total; ///< of the year, as far as each can be used
    ByRate UE{}, UA{}; ///< the share of each rate in the revenue, in percent: recorded, found by the office
    ByRate OR{}, PR{}, RR{}; ///< deductions, base and lump sum of the recorded revenue
    Currency OA_razem, PA_razem, RA_razem;
    Currency O1_spoleczne, L1_zdrowotne; ///< used up in this period
    Currency O_podliczenia, O_podsetki, O_mieszk_rok, O_mieszk_nast, O_ogolem;
    Currency L_ryczalt, L_dryczalt, L_mieszk_rok, L_mieszk_nast;
    Currency T_ryczalt, T_zryczalt, T_ryczalt_poprz, T_ryczalt_mies, T_wplata_poprz, T_do_zaplaty, T_nadplata;
    Currency NadwyzkaSpoleczna, NadwyzkaSpolecznaPM, NadwyzkaZdrowotna, NadwyzkaZdrowotnaPM; ///< carried on, taken over
    std::array<Currency, 12> I{}; ///< the lump sum of each month
    Currency I_1_11;
    bool RyczaltMiesiecznie = false, UdzialMiesiecznie = false;
    bool Il_pitO = false, Il_pitD = false; ///< attachments that are needed
};

/// All amounts but the foreign ones.
ColumnAmounts columnsOf(Pit28Row &row);
/// The sums that the table keeps beside them: "D0_razem", "R_p1", "R_razem".
std::vector<std::pair<QString, Currency>> sumColumnsOf(const Pit28Row &row);

/// What the earlier rows of the year hand over; all 0 for the first one.
struct Pit28PriorSums {
    Pit28Revenue revenue; ///< D and A of the earlier rows; S and N from January with the row's own month
    Pit28Entered entered; ///< sums; of the insurance, where the row is taxed by itself, what was used up ("O1_", "L1_")
    Currency T_ryczalt_mies, T_do_zaplaty; ///< sums
    // Of the row before:
    std::array<Currency, 12> I{};
    Currency Przychody_zagr, Ryczalt_zagr, Podatek_zagr;
    Currency NadwyzkaZdrowotna, NadwyzkaSpoleczna;
    Currency O_straty;
};

/// The owner's settings: whether the tax and the shares are those of the period alone or grow through the year.
struct Pit28Owner {
    bool taxByPeriod = true;
    bool sharesByPeriod = true;
};

/// From the earlier rows of the year, in order. Partnerships and rental are reckoned from January to the row's own
/// month in one go, as `ownersIncome` does.
Pit28PriorSums LoadPit28PriorSums(std::span<const Pit28Row> earlier, bool taxedByItself, const ByRate &partnerships,
                                  const ByRate &rental);

/// Whether a row is taxed by itself. The last one of a year never is: it settles the whole year.
bool isTaxedByItself(const TaxPeriod &period, const Pit28Owner &owner);

Pit28Row CalculatePit28(const Pit28Row &row, const Pit28PriorSums &prior, const Pit28Owner &owner);
