#pragma once

#include "entries/vatrows.h"
#include "entries/vatstatus.h"
#include <array>

/// A row of the VAT register as declarations read it, with what they ask of its entry. Leave out the rows of entries
/// that are marked as fiscal receipts.
struct RegisterRow {
    EntryKind entry = EntryKind::None;
    VatGroup::Kind kind = VatGroup::Kind::Sale;
    VatRate rate = VatRate::Np;
    Purpose purpose = Purpose::Bo;
    Currency net, vat;
    bool buyerIsTaxpayer = false; ///< "NabywcaPodatnikiem"
    bool euService = false; ///< "WewExpUsl"
    bool goodsImport = false; ///< "ImpTow"
    bool service28b = false; ///< "ImpUsl28b"
    bool fixedAssetSale = false; ///< "SprzedazST"
    /// Of a car: the purpose of the entry's other positions, when the whole net amount is to be declared.
    std::optional<Purpose> carPurpose;
};

/// The VAT registers of a year of the current firm by months, from 0. Rows that count alike are one row with their
/// sums; those of entries marked as fiscal receipts are left out.
using YearRegisters = std::array<std::vector<RegisterRow>, 12>;
YearRegisters registersOfYear(int year);
/// The same in two parts: the corrections of unpaid purchases, which opening a declaration writes anew, and the rest.
enum class RegisterPart { Entries, DebtCorrections };
YearRegisters registersOfYear(int year, RegisterPart part);
YearRegisters operator+(YearRegisters one, const YearRegisters &other);
/// Those of any firm of the installation, with the net amounts of cars as they are.
std::vector<RegisterRow> registerRowsOf(int firm, int year);
/// The rows of one declaration of that year.
std::vector<RegisterRow> rowsOfPeriod(const YearRegisters &year, const DeclarationPeriod &period);

/// Where a row is counted: its net amount and its VAT are added to these figures when the entry's kind is among the
/// letters, the rate among the rates, and the flag, if any, is set. A table of them describes a form.
template <typename Figures> struct RegisterRule {
    const char *kinds;
    VatRates rates;
    Currency Figures::*net;
    Currency Figures::*vat = nullptr;
    bool RegisterRow::*when = nullptr;

    void apply(const RegisterRow &row, Figures &figures) const
    {
        if (!QLatin1String(kinds).contains(letterOf(row.entry)) || !rates.has(row.rate) || (when && !(row.*when)))
            return;
        figures.*net += row.net;
        if (vat)
            figures.*vat += row.vat;
    }
};
