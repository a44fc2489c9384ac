#pragma once

#include "base/columns.h"
#include "base/row.h"
#include "entries/vatregister.h"
#include "entries/vatstatus.h"

/// The amounts of a VAT-7, VAT-7K or VAT-7D declaration, called as their columns: S_ sales, Vs_ VAT on sales, Z_
/// purchases, Vz_ VAT on purchases, V_ what comes of them.
struct Vat7Figures {
    Currency S_zw, S_0, S_0p; ///< exempt; at 0 %; of which to travellers
    Currency S_3, Vs_3, S_7, Vs_7, S_22, Vs_22; ///< at the low, middle and basic rate
    Currency S_wdt, S_eksp; ///< goods to the EU and beyond
    Currency S_eksp_usl, S_WewExpUsl; ///< services abroad; of which to the EU
    Currency S_wnt, Vs_wnt; ///< goods from the EU
    Currency S_imp, Vs_imp, S_ImpUsl28b, Vs_ImpUsl28b; ///< services from abroad; of which under art. 28b
    Currency S_ImpTow, Vs_ImpTow; ///< goods from beyond the EU
    Currency S_nab, Vs_nab; ///< where the buyer settles the VAT
    Currency Vs_spis, Vs_sam; ///< on a stocktaking; less that on cars from the EU
    Currency Vs_razem;

    Currency Vz_poprz, Vz_spis; ///< carried from the period before; on a stocktaking
    Currency Zo_st, Vzo_st, Zo_pz, Vzo_pz; ///< for taxed sales: fixed assets, other purchases
    Currency Zm_st, Vzm_st, Zm_pz, Vzm_pz; ///< for taxed and exempt sales
    Currency Udzial_so, Vzmo_st, Vzmo_pz; ///< the share of taxed sales in percent, and what it leaves of the latter
    Currency Z_st, Vz_st, Z_pz, Vz_pz; ///< both together
    Currency Vz_kor_st, Vz_kor_pz; ///< corrections
    Currency Vz_razem;

    Currency V_kf_do_odlicz, V_zaniech, V_do_zaplaty; ///< cash register relief, waived tax, to pay
    Currency V_kf_do_zwrotu, V_nadwyzka; ///< cash register refund, surplus
    Currency V_do_zwrotu, V_do_zwr25, V_do_zwr60, V_do_zwr180; ///< to be refunded, by days
    Currency V_do_przen; ///< carried to the next period; below 0 when the refund asked for exceeds the surplus
    Currency V7d_zaliczka_1m, V7d_zaliczka_2m, V7d_nadplata_poprzednia, V7d_Zaliczka, V7d_do_zaplaty, V7d_nadplata;
    Currency Vi_paliwo, Vi_leasing;

    bool operator==(const Vat7Figures &) const = default;
};

ColumnAmounts columnsOf(Vat7Figures &figures);
/// Whether a column is reckoned from the books, and can be typed over. All others are the user's own, or follow from
/// these. The same for VAT-12.
bool isReckoned(const QString &column);

/// What the registers say of a period. All else is 0.
Vat7Figures gatherVat7(std::span<const RegisterRow> rows);

/// Rounds by the rules of the year and reckons everything that follows from the gathered and typed amounts. `carried`
/// is the "V_do_przen" of the declaration before, 0 for the very first; without it "Vz_poprz" stands, as after an edit.
Vat7Figures settleVat7(Vat7Figures figures, const DeclarationPeriod &period, std::optional<Currency> carried = {});

/// The sum of all sales, which no column keeps.
Currency Vat7SalesTotal(const Vat7Figures &figures);
Currency Vat7SalesTotal(const Row &vat7); ///< of a row of VAT7

/// The monthly declaration of taxi drivers.
struct Vat12Figures {
    Currency S_3, Vs_3, Vs_razem, V_kf_do_odlicz, V_do_zaplaty;

    bool operator==(const Vat12Figures &) const = default;
};

ColumnAmounts columnsOf(Vat12Figures &figures);
Vat12Figures gatherVat12(std::span<const RegisterRow> rows);
Vat12Figures settleVat12(Vat12Figures figures, int year);
