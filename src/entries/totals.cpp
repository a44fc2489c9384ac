/*
 * Sums the positions of an entry into its settlement, ledger and VAT register totals, and tells
 * from these what is due. First `vatCosts` finds which positions are merely the undeducted VAT of
 * others, and `vatBookedBeside` turns this round to the positions that own the VAT. `entryTotals`
 * needs both before its loop, since `paidFor` must not count such VAT twice. Their results run
 * parallel to the positions, index by index. `amountDue` works on the finished totals.
 */
#include "entries/totals.h"
#include <algorithm>

static constexpr LedgerColumns purchaseVatColumns{9, 10, 11, 13, 14, 15, 16, 18, 20};

static bool hasVatNotDeducted(const Position &p)
{
    return expenseSide.has(p.column) && !isDeducted(p.purpose) && !p.vat.isZero();
}

/// Which of its positions an internal invoice books as the cost of its VAT.
static bool isOtherCost(const Position &p)
{
    return p.column == otherCostsColumn || p.column == lumpSumPurchasesColumn;
}

/// The program adds it when such a position is typed.
static bool isVatAlwaysBooked(const Position &p)
{
    return p.purpose == Purpose::Bp || p.purpose == Purpose::Bl;
}

// Only such positions can be the VAT of another one; `vatCosts` ignores `vatOf` on the rest.
static bool isCostWithoutVat(const Position &p)
{
    return p.rate == VatRate::Np && (costColumns.has(p.column) || p.column == fixedAssetColumn);
}

/// Indexes of those that fulfil a condition.
static std::vector<std::size_t> placesOf(std::span<const Position> positions, const auto &condition)
{
    std::vector<std::size_t> places;
    for (std::size_t i = 0; i < positions.size(); ++i)
        if (condition(positions[i]))
            places.push_back(i);
    return places;
}

// Owners already recorded come first, then single equal amounts, then sums for several positions.
// Each result is the id of the position whose VAT this one holds, `Position::ofSeveral`, or
// nothing.
std::vector<std::optional<int>> vatCosts(std::span<const Position> positions)
{
    std::vector<std::optional<int>> owners;
    for (const Position &p : positions)
        owners.push_back(isCostWithoutVat(p) ? p.vatOf : std::nullopt);
    const auto isKnown = [&](int owner) { return std::ranges::find(owners, std::optional(owner)) != owners.end(); };
    auto costs = placesOf(positions, [](const Position &p) { return isCostWithoutVat(p) && !p.vatOf; });
    // Gives the first free cost of just this amount to an owner. Erasing it keeps two positions
    // with the same VAT from claiming one cost.
    const auto take = [&](Currency vat, int owner) {
        const auto cost = std::ranges::find_if(costs, [&](std::size_t at) { return positions[at].gross == vat; });
        if (cost == costs.end())
            return false;
        owners[*cost] = owner;
        costs.erase(cost);
        return true;
    };
    Currency ofAll, ofUser;
    // Positions whose VAT is always booked choose first. If a `Bp` position and another both have
    // 23.00 of VAT and there is one cost of 23.00, it goes to the `Bp` one.
    for (const bool always : {true, false})
        for (const Position &p : positions) {
            // `take` changes `owners` and `costs`, so it has to stay last in this condition: it
            // may run only for undeducted VAT of the current pass whose owner isn't known yet.
            if (!hasVatNotDeducted(p) || isVatAlwaysBooked(p) != always || (p.id != 0 && isKnown(p.id))
                || take(p.vat, p.id))
                continue;
            ofAll += p.vat;
            ofUser += always ? Currency() : p.vat;
        }
    if (ofAll.isZero() || isKnown(Position::ofSeveral))
        return owners;
    Currency rest;
    for (const std::size_t at : costs)
        rest += positions[at].gross;
    // Undeducted VAT of 23 and 8 fits costs of 20 and 11, as both add up to 31, and all of them
    // are marked. With costs of 31 and 100 the sums differ, and `take` marks the 31 alone.
    // `ofUser` is tried before `ofAll`, which also contains the VAT that is always booked.
    if (rest == ofUser || rest == ofAll)
        for (const std::size_t at : costs)
            owners[at] = Position::ofSeveral;
    else if (!take(ofUser, Position::ofSeveral))
        take(ofAll, Position::ofSeveral);
    return owners;
}

static std::vector<bool> vatBookedBeside(std::span<const Position> positions,
                                         std::span<const std::optional<int>> owners)
{
    const auto isOwner = [&](int owner) { return std::ranges::find(owners, std::optional(owner)) != owners.end(); };
    std::vector<bool> booked;
    // One cost marked `ofSeveral` doesn't say whose VAT it holds, so every position with
    // undeducted VAT then counts as booked beside.
    for (const Position &p : positions)
        booked.push_back(hasVatNotDeducted(p) && (isOwner(p.id) || isOwner(Position::ofSeveral)));
    return booked;
}

std::vector<bool> vatBookedBeside(std::span<const Position> positions)
{
    return vatBookedBeside(positions, vatCosts(positions));
}

/// How a position takes part in VAT that is a cost.
struct VatAsCost {
    // The first flag is for the position that owns the VAT, the second for the cost that holds it.
    bool isBookedBeside = false, isItself = false;
};

/// What is paid for a position: the seller gets no VAT when the buyer settles it, and none twice.
static DualAmount paidFor(const Position &p, const EntryFacts &entry, VatAsCost vat)
{
    using enum EntryKind;
    const DualAmount gross{p.gross, p.grossForeign};
    const bool buyerSettlesVat = isPurchase(entry.kind) && entry.kind != Purchase;
    // When the buyer settles the VAT, the net amount is owed. Outside full accounting the position
    // that holds the VAT then adds nothing.
    if (buyerSettlesVat)
        return vat.isItself && !entry.fullAccounting ? DualAmount() : DualAmount{p.net, p.netForeign};
    if (entry.fullAccounting || !vat.isBookedBeside)
        return gross;
    // For a gross of 123 with 23 of VAT booked beside, 100 is counted here; the cost position
    // brings the other 23.
    return {p.gross - p.vat, p.netForeign};
}

static void addSettlement(EntryTotals &t, const Position &p, const EntryFacts &entry, VatAsCost vat)
{
    const auto add = [&](Currency &pln, Currency &foreign, DualAmount amount) {
        if (p.settled) {
            pln += amount.pln;
            foreign += amount.foreign;
        }
    };
    if (entry.kind == EntryKind::InternalInvoice) {
        if (p.column == salesRegisterColumn)
            add(t.RB, t.RBWal, {p.gross - p.vat, p.netForeign});
        else if (isOtherCost(p))
            add(t.RB, t.RBWal, {p.gross, p.grossForeign});
    } else if (entry.fullAccounting && entry.kind == EntryKind::InternalDocument && entry.hasContractor) {
        // `PB`, `RB` and `U` stay untouched, so `amountDue` yields 0 from the totals of such a
        // document.
        return;
    } else if (expenseSide.has(p.column)) {
        add(t.RB, t.RBWal, paidFor(p, entry, vat));
    } else if (p.column == remarkColumn) {
        // Even a remark of 0 turns "nothing" into a value. Remarks count whether `settled` or not.
        t.U = t.U.value_or(0) + p.gross;
    } else {
        add(t.PB, t.PBWal, {p.gross, p.grossForeign});
    }
}

static bool isInLedger(const Position &p, EntryKind kind)
{
    if (kind == EntryKind::InternalInvoice)
        return isOtherCost(p);
    return p.column != remarkColumn && !registerOnlyColumns.has(p.column);
}

static void addVat(EntryTotals::Register &r, const Position &p)
{
    if (p.rate == VatRate::Np) {
        r.nettoNp += p.net;
        r.nettoNpWaluta += p.netForeign;
    } else {
        r.netto += p.net;
        r.nettoWaluta += p.netForeign;
        r.vat += p.vat;
        // VAT in the foreign currency is the difference of gross and net.
        r.vatWaluta += p.grossForeign - p.netForeign;
        r.brutto += p.gross;
    }
}

EntryTotals entryTotals(std::span<const Position> positions, const EntryFacts &entry)
{
    const bool hasLedger = entry.kind != EntryKind::Stocktaking;
    const bool hasVat =
        hasLedger && entry.kind != EntryKind::InternalDocument && entry.kind != EntryKind::OpeningBalance;
    EntryTotals t;
    // Assumed at first; one position in the ledger or a sum of remarks other than 0 revokes it.
    t.tylkoRejestrVat = !entry.fullAccounting && !positions.empty();
    const std::vector<std::optional<int>> owners = vatCosts(positions);
    const std::vector<bool> booked = vatBookedBeside(positions, owners);
    for (std::size_t i = 0; i < positions.size(); ++i) {
        const Position &p = positions[i];
        addSettlement(t, p, entry, {.isBookedBeside = booked[i], .isItself = owners[i].value_or(0) != 0});
        if (isInLedger(p, entry.kind))
            t.tylkoRejestrVat = false;
        if (hasLedger && revenueColumns.has(p.column))
            t.Przychod += p.net;
        if (hasLedger && costColumns.has(p.column))
            t.Rozchod += p.net;
        if (hasVat && revenueSide.has(p.column))
            addVat(t.Sprzedaz, p);
        if (hasVat && purchaseVatColumns.has(p.column))
            addVat(t.Zakup, p);
    }
    if (t.U.value_or(0) != 0)
        t.tylkoRejestrVat = false;
    return t;
}

bool hasInstalments(const EntryFacts &entry)
{
    using enum EntryKind;
    switch (entry.kind) {
    case InternalInvoice:
    case Payroll:
    case Stocktaking:
        return false;
    case InternalDocument:
    case OpeningBalance:
    case ResultTransfer:
        return entry.fullAccounting && entry.hasContractor;
    default:
        return true;
    }
}

bool hasDueDate(const EntryFacts &entry)
{
    // Through `hasInstalments`, an internal document has a due date only with a contractor in full
    // accounting.
    return entry.kind != EntryKind::OpeningBalance && entry.kind != EntryKind::ResultTransfer && hasInstalments(entry);
}

DualAmount amountDue(const EntryTotals &t, bool vatInPln)
{
    // A sale of 123 with 23 of VAT in zł leaves 100. For a purchase the whole is -123, and adding
    // its VAT gives -100.
    const DualAmount whole{t.PB - t.RB, t.PBWal - t.RBWal};
    return vatInPln
        ? whole - DualAmount{t.Sprzedaz.vat, t.Sprzedaz.vatWaluta} + DualAmount{t.Zakup.vat, t.Zakup.vatWaluta}
        : whole;
}
