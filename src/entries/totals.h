#pragma once

#include "entries/positions.h"
#include <span>
#include <vector>

/// What the totals of an entry depend on besides its positions.
struct EntryFacts {
    EntryKind kind = EntryKind::None;
    bool fullAccounting = false; ///< of the firm
    bool hasContractor = false;
};

/// The sums of an entry's positions, called as the columns of the entry that keep them.
struct EntryTotals {
    struct Register {
        Currency netto, nettoWaluta, vat, brutto;
        Currency nettoNp, nettoNpWaluta; ///< what no VAT is charged on ("np")
        Currency vatWaluta; ///< not kept by the entry

        bool operator==(const Register &) const = default;
    };

    Currency PB, PBWal; ///< to be received, in zł and in the entry's currency
    Currency RB, RBWal; ///< to be paid
    std::optional<Currency> U; ///< remarks; nothing when the entry has none
    Currency Przychod, Rozchod;
    Register Sprzedaz, Zakup;
    bool tylkoRejestrVat = false; ///< the entry is not in the ledger proper; only told without full accounting

    bool operator==(const EntryTotals &) const = default;
};

/// Stocktakings have neither ledger nor VAT totals, internal documents and opening balances no VAT totals. Transfers of
/// the result have no totals at all: do not ask for them.
EntryTotals entryTotals(std::span<const Position> positions, const EntryFacts &entry);

/// VAT that isn't deducted and stands among the costs as a position without VAT: for each position whose VAT it has,
/// see `Position::vatOf`. Where nobody knows, equal amounts tell, for each position or for several together.
std::vector<std::optional<int>> vatCosts(std::span<const Position> positions);
/// For each position whether its VAT is booked so.
std::vector<bool> vatBookedBeside(std::span<const Position> positions);

/// Internal invoices, payrolls and stocktakings are never paid in instalments; internal documents, opening balances and
/// transfers of the result only with a contractor in full accounting.
bool hasInstalments(const EntryFacts &entry);
/// Those that have a day by which they are to be paid.
bool hasDueDate(const EntryFacts &entry);

/// What the instalments of an entry add up to, above 0 what the firm receives. With `vatInPln`, for a sale or purchase
/// in a foreign currency whose VAT is paid in zł, it is all but this VAT, which has instalments of its own.
DualAmount amountDue(const EntryTotals &totals, bool vatInPln = false);
