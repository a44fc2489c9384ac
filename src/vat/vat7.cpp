#include "vat/vat7.h"

#include <QSet>

using F = Vat7Figures;
using Rule = RegisterRule<F>;
using enum VatRate;

namespace {

enum class Amount {
    Result, ///< follows from others, or stays as it was typed
    Reckoned, ///< from the registers or the declaration before, in whole złoty; its user may type over it
    Part, ///< the same, but it belongs to a sum in whole złoty
    Share, ///< the same in percent
    Entered, ///< by the user, in whole złoty
};
using enum Amount;

struct Vat7Column {
    const char *name;
    Currency F::*amount;
    Amount is = Result;
    bool keepsZero = false;
};

} // namespace

// clang-format off
static constexpr Vat7Column columns[]{
    {"S_zw", &F::S_zw, Reckoned}, {"S_0", &F::S_0, Reckoned}, {"S_0p", &F::S_0p, Reckoned}, {"S_3", &F::S_3, Reckoned},
    {"Vs_3", &F::Vs_3, Reckoned}, {"S_7", &F::S_7, Reckoned}, {"Vs_7", &F::Vs_7, Reckoned},
    {"S_22", &F::S_22, Reckoned}, {"Vs_22", &F::Vs_22, Reckoned}, {"S_wdt", &F::S_wdt, Reckoned},
    {"S_eksp", &F::S_eksp, Reckoned}, {"S_eksp_usl", &F::S_eksp_usl, Reckoned},
    {"S_WewExpUsl", &F::S_WewExpUsl, Reckoned}, {"S_wnt", &F::S_wnt, Reckoned}, {"Vs_wnt", &F::Vs_wnt, Reckoned},
    {"S_imp", &F::S_imp, Reckoned}, {"Vs_imp", &F::Vs_imp, Reckoned}, {"S_ImpUsl28b", &F::S_ImpUsl28b, Reckoned},
    {"Vs_ImpUsl28b", &F::Vs_ImpUsl28b, Reckoned}, {"S_ImpTow", &F::S_ImpTow, Reckoned},
    {"Vs_ImpTow", &F::Vs_ImpTow, Reckoned}, {"S_nab", &F::S_nab, Reckoned}, {"Vs_nab", &F::Vs_nab, Reckoned},
    {"Vs_spis", &F::Vs_spis, Entered}, {"Vs_sam", &F::Vs_sam, Entered}, {"Vs_razem", &F::Vs_razem},
    {"Vz_poprz", &F::Vz_poprz, Reckoned}, {"Vz_spis", &F::Vz_spis, Entered}, {"Zo_st", &F::Zo_st, Part},
    {"Vzo_st", &F::Vzo_st, Part}, {"Zo_pz", &F::Zo_pz, Part}, {"Vzo_pz", &F::Vzo_pz, Part}, {"Zm_st", &F::Zm_st, Part},
    {"Vzm_st", &F::Vzm_st, Part}, {"Zm_pz", &F::Zm_pz, Part}, {"Vzm_pz", &F::Vzm_pz, Part},
    {"Udzial_so", &F::Udzial_so, Share}, {"Vzmo_st", &F::Vzmo_st}, {"Vzmo_pz", &F::Vzmo_pz}, {"Z_st", &F::Z_st},
    {"Vz_st", &F::Vz_st}, {"Z_pz", &F::Z_pz}, {"Vz_pz", &F::Vz_pz}, {"Vz_kor_st", &F::Vz_kor_st, Entered},
    {"Vz_kor_pz", &F::Vz_kor_pz, Entered}, {"Vz_razem", &F::Vz_razem}, {"V_kf_do_odlicz", &F::V_kf_do_odlicz, Entered},
    {"V_zaniech", &F::V_zaniech, Entered}, {"V_do_zaplaty", &F::V_do_zaplaty, Result, true},
    {"V_kf_do_zwrotu", &F::V_kf_do_zwrotu, Entered}, {"V_nadwyzka", &F::V_nadwyzka},
    {"V_do_zwrotu", &F::V_do_zwrotu, Entered}, {"V_do_zwr25", &F::V_do_zwr25}, {"V_do_zwr60", &F::V_do_zwr60, Entered},
    {"V_do_zwr180", &F::V_do_zwr180, Entered}, {"V_do_przen", &F::V_do_przen}, {"V7d_zaliczka_1m", &F::V7d_zaliczka_1m},
    {"V7d_zaliczka_2m", &F::V7d_zaliczka_2m}, {"V7d_nadplata_poprzednia", &F::V7d_nadplata_poprzednia},
    {"V7d_Zaliczka", &F::V7d_Zaliczka}, {"V7d_do_zaplaty", &F::V7d_do_zaplaty}, {"V7d_nadplata", &F::V7d_nadplata},
    {"Vi_paliwo", &F::Vi_paliwo, Entered}, {"Vi_leasing", &F::Vi_leasing, Entered},
};
static_assert(std::size(columns) * sizeof(Currency) == sizeof(F), "a column is missing");

/// Where the rows of each kind of entry and each rate are declared as sales. Purchases whose VAT the buyer settles count
/// here as well.
static constexpr Rule salesRules[]{
    {"SF", {Np},         &F::S_nab,       nullptr,          &RegisterRow::buyerIsTaxpayer},
    {"SF", {Zw},         &F::S_zw},
    {"SF", {R0},         &F::S_0},
    {"SF", {R3, R5, R4}, &F::S_3,         &F::Vs_3},
    {"SF", {R7, R8},     &F::S_7,         &F::Vs_7},
    {"SF", {R22, R23},   &F::S_22,        &F::Vs_22},
    {"D",  {R0},         &F::S_wdt},
    {"E",  {R0},         &F::S_eksp},
    {"E",  {R22, R23},   &F::S_22,        &F::Vs_22},
    {"U",  {Np},         &F::S_eksp_usl},
    {"U",  {Np},         &F::S_WewExpUsl, nullptr,          &RegisterRow::euService},
    {"U",  {R0},         &F::S_0},
    {"U",  {R7, R8},     &F::S_7,         &F::Vs_7},
    {"U",  {R22, R23},   &F::S_22,        &F::Vs_22},
    {"M",  {R0},         &F::S_0},
    {"M",  {R0},         &F::S_0p},
    {"N",  VatRates::all(), &F::S_wnt,       &F::Vs_wnt},
    {"I",  VatRates::all(), &F::S_imp,       &F::Vs_imp},
    {"I",  VatRates::all(), &F::S_ImpUsl28b, &F::Vs_ImpUsl28b, &RegisterRow::service28b},
    {"P",  VatRates::all(), &F::S_nab,       &F::Vs_nab},
    {"T",  VatRates::all(), &F::S_ImpTow,    &F::Vs_ImpTow,    &RegisterRow::goodsImport},
};

struct PurchaseRule { VatGroup::Kind kind; Purpose purpose; Currency F::*net; Currency F::*vat; };

static constexpr PurchaseRule purchaseRules[]{
    {VatGroup::Kind::Purchase,    Purpose::So, &F::Zo_pz, &F::Vzo_pz},
    {VatGroup::Kind::Purchase,    Purpose::Sm, &F::Zm_pz, &F::Vzm_pz},
    {VatGroup::Kind::FixedAssets, Purpose::So, &F::Zo_st, &F::Vzo_st},
    {VatGroup::Kind::FixedAssets, Purpose::Sm, &F::Zm_st, &F::Vzm_st},
};
// clang-format on

ColumnAmounts columnsOf(Vat7Figures &figures)
{
    ColumnAmounts amounts;
    for (const Vat7Column &column : columns)
        amounts.push_back({column.name, &(figures.*column.amount), column.keepsZero});
    return amounts;
}

bool isReckoned(const QString &column)
{
    static const QSet<QString> reckoned = [] {
        QSet<QString> names;
        for (const Vat7Column &one : columns)
            if (one.is == Reckoned || one.is == Part || one.is == Share)
                names.insert(one.name);
        return names;
    }();
    return reckoned.contains(column);
}

static void addPurchase(F &f, const RegisterRow &row)
{
    const bool wholeCar = row.purpose == Purpose::Bl && row.carPurpose;
    for (const auto &[kind, purpose, net, vat] : purchaseRules) {
        if (row.kind != kind || purpose != (wholeCar ? *row.carPurpose : row.purpose))
            continue;
        f.*net += row.net;
        if (!wholeCar) // the VAT of a car has a row of its own
            f.*vat += row.vat;
    }
}

Vat7Figures gatherVat7(std::span<const RegisterRow> rows)
{
    F f;
    for (const RegisterRow &row : rows) {
        for (const Rule &rule : salesRules)
            rule.apply(row, f);
        if (isPurchase(row.entry))
            addPurchase(f, row);
    }
    return f;
}

/// Whole złoty: cut off up to 2005, rounded since. Since 2009 the purchases and their VAT keep their grosze until they
/// are summed.
class Vat7Rounding {
public:
    explicit Vat7Rounding(int year) : m_year(year) { }
    Currency whole(Currency amount) const { return m_year < 2006 ? amount.truncated() : amount.rounded(0); }
    Currency part(Currency amount) const { return m_year < 2009 ? whole(amount) : amount; }

private:
    int m_year;
};

static void roundAll(F &f, const Vat7Rounding &rounding)
{
    for (const Vat7Column &column : columns) {
        Currency &amount = f.*column.amount;
        if (column.is == Part)
            amount = rounding.part(amount);
        else if (column.is == Reckoned || column.is == Entered)
            amount = rounding.whole(amount);
    }
}

static void settlePurchases(F &f, const Vat7Rounding &rounding)
{
    f.Vzmo_st = rounding.part(f.Vzm_st.share(f.Udzial_so, 100));
    f.Vzmo_pz = rounding.part(f.Vzm_pz.share(f.Udzial_so, 100));
    f.Z_st = rounding.whole(f.Zo_st + f.Zm_st);
    f.Z_pz = rounding.whole(f.Zo_pz + f.Zm_pz);
    f.Vz_st = rounding.whole(f.Vzo_st + f.Vzmo_st);
    f.Vz_pz = rounding.whole(f.Vzo_pz + f.Vzmo_pz);
    f.Vz_razem = f.Vz_poprz + f.Vz_spis + f.Vz_st + f.Vz_pz + f.Vz_kor_st + f.Vz_kor_pz;
}

static void settleSales(F &f, const DeclarationPeriod &period)
{
    if (period.to() < QDate(2008, 12, 1)) // before, importers paid that VAT at the border
        f.S_ImpTow = f.Vs_ImpTow = 0;
    // What art. 28b covers is in Vs_imp already.
    f.Vs_razem = f.Vs_3 + f.Vs_7 + f.Vs_22 + f.Vs_wnt + f.Vs_imp + f.Vs_ImpTow + f.Vs_nab + f.Vs_spis - f.Vs_sam;
}

Vat7Figures settleVat7(Vat7Figures f, const DeclarationPeriod &period, std::optional<Currency> carried)
{
    const Vat7Rounding rounding(period.year);
    roundAll(f, rounding);
    if (carried)
        f.Vz_poprz = *carried;
    settlePurchases(f, rounding);
    settleSales(f, period);
    f.V_do_zaplaty = positive(f.Vs_razem - f.Vz_razem - f.V_kf_do_odlicz - f.V_zaniech);
    f.V7d_Zaliczka = f.V7d_do_zaplaty = f.V7d_nadplata = 0; // also of what was a VAT-7D once
    if (period.declaration == VatDeclaration::WithAdvances) {
        f.V7d_Zaliczka = f.V7d_zaliczka_1m + f.V7d_zaliczka_2m;
        const Currency due = f.V_do_zaplaty - f.V7d_Zaliczka - f.V7d_nadplata_poprzednia;
        f.V7d_do_zaplaty = positive(due);
        f.V7d_nadplata = positive(-due);
    }
    f.V_nadwyzka = f.Vz_razem >= f.Vs_razem ? f.Vz_razem - f.Vs_razem + f.V_kf_do_zwrotu : 0;
    f.V_do_przen = f.V_nadwyzka - f.V_do_zwrotu;
    return f;
}

Currency Vat7SalesTotal(const Vat7Figures &f)
{
    return f.S_zw + f.S_eksp_usl + f.S_0 + f.S_3 + f.S_7 + f.S_22 + f.S_wdt + f.S_eksp + f.S_wnt + f.S_imp + f.S_ImpTow
        + f.S_nab;
}

Currency Vat7SalesTotal(const Row &vat7)
{
    Vat7Figures figures;
    for (const ColumnAmount &column : columnsOf(figures))
        *column.amount = vat7[column.name].asCurrency();
    return Vat7SalesTotal(figures);
}

using T = Vat12Figures;

ColumnAmounts columnsOf(Vat12Figures &f)
{
    static_assert(5 * sizeof(Currency) == sizeof(T), "a column is missing");
    return {{"S_3", &f.S_3},
            {"Vs_3", &f.Vs_3},
            {"Vs_razem", &f.Vs_razem},
            {"V_kf_do_odlicz", &f.V_kf_do_odlicz},
            {"V_do_zaplaty", &f.V_do_zaplaty}};
}

Vat12Figures gatherVat12(std::span<const RegisterRow> rows)
{
    static constexpr RegisterRule<T> rule{"X", {R3, R5, R4}, &T::S_3, &T::Vs_3};
    T f;
    for (const RegisterRow &row : rows)
        rule.apply(row, f);
    return f;
}

Vat12Figures settleVat12(Vat12Figures f, int year)
{
    const Vat7Rounding round(year);
    for (const auto amount : {&T::S_3, &T::Vs_3, &T::V_kf_do_odlicz})
        f.*amount = round.whole(f.*amount);
    f.Vs_razem = f.Vs_3;
    f.V_do_zaplaty = positive(f.Vs_razem - f.V_kf_do_odlicz);
    return f;
}
