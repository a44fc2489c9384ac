#include "ledger/undeductedvat.h"

#include "base/formats.h"
#include "base/row.h"
#include "core/messages.h"
#include "entries/cars.h"
#include "entries/storedrows.h"
#include "entries/totals.h"
#include <QScopedValueRollback>

UndeductedVat::UndeductedVat(CurrentEntry &entry, EntryDetails &details, TypedPositions &positions)
    : m_entry(entry), m_details(details), m_positions(positions), tblKsgPoz(positions.tblKsgPoz)
{
}

void UndeductedVat::beforePost()
{
    m_position = positionOf(tblKsgPoz);
    m_isNew = tblKsgPoz.state() == DatasetState::Insert;
    m_cost = m_isNew ? Currency() : costBefore(m_position.purpose);
}

void UndeductedVat::afterPost()
{
    positionStored();
    askWhoseVat();
}

void UndeductedVat::beforeDelete()
{
    m_costOfDeleted = costOf(positionOf(tblKsgPoz));
}

void UndeductedVat::afterDelete()
{
    removePosition(std::exchange(m_costOfDeleted, 0));
}

/// The position that has its VAT and was added by the program, or named by the user; 0 without one.
int UndeductedVat::costOf(const Position &position) const
{
    const std::vector<Position> positions = plainPositionsOf(m_entry.id());
    const std::vector<std::optional<int>> owners = vatCosts(positions);
    const bool isAdded = !vatAsCost(position.purpose, position.vat, booksOfFirm()).isZero();
    for (std::size_t i = 0; i < positions.size(); ++i)
        if (owners[i] == position.id && (positions[i].vatOf || isAdded))
            return positions[i].id;
    return 0;
}

void UndeductedVat::removePosition(int id)
{
    const PositionKept here(tblKsgPoz);
    const QScopedValueRollback unasked(tblKsgPoz.BeforeDeleteConfirmation, false);
    if (id > 0 && tblKsgPoz.Locate("@I", {id}))
        tblKsgPoz.remove();
}

void UndeductedVat::positionStored()
{
    const Position p = m_position; // adding another one changes it
    const bool isNew = std::exchange(m_isNew, false);
    if (isDeducted(p.purpose) && m_cost.isZero())
        return;
    const bool staysCost = p.purpose == Purpose::Bo && !m_cost.isZero(); // still nobody deducts it
    const Currency cost = staysCost ? p.vat : vatAsCost(p.purpose, p.vat, booksOfFirm());
    if (!cost.isZero() && (isNew || m_cost.isZero())) {
        m_positions.addVatOf(p.id, positionOfVat(p.vat, m_entry.kind(), booksOfFirm(), m_entry.exchange()));
    } else if (cost != m_cost) {
        correctCost(p, cost);
    }
}

/// What stands among the costs for the VAT of the position as it was. Without deduction that is what the user booked,
/// and only asked for when the program is about to do it.
Currency UndeductedVat::costBefore(Purpose now) const
{
    const Purpose before = Purpose(tblKsgPoz["Cel"].oldValue().toInt());
    const Currency vat = RowValue(tblKsgPoz["Vat"].oldValue()).asCurrency();
    const bool isDeductedNow = isDeducted(now);
    if (before != Purpose::Bo || (!isDeductedNow && vatAsCost(now, vat, booksOfFirm()).isZero()))
        return vatAsCost(before, vat, booksOfFirm());
    const std::vector<Position> positions = plainPositionsOf(m_entry.id());
    const auto same = std::ranges::find(positions, tblKsgPoz["@I"].asInteger(), &Position::id);
    const bool isBooked = same != positions.end() && vatBookedBeside(positions)[std::size_t(same - positions.begin())];
    return isBooked
            && (!isDeductedNow
                || confirmed("VAT tej pozycji będzie odliczany, a wśród kosztów jest jeszcze pozycja na jego kwotę ("
                             + formatAmount(vat) + " zł).\r\rUsunąć ją?"))
        ? vat
        : Currency();
}

/// Where the position with the VAT is still as it was added, it follows, and goes when the VAT is no cost any more.
void UndeductedVat::correctCost(const Position &position, Currency cost)
{
    const Position before = positionOfVat(m_cost, m_entry.kind(), booksOfFirm(), m_entry.exchange());
    std::vector<StoredPosition> positions = positionsOf(m_entry.id());
    const auto added = std::ranges::find_if(positions, [&](const StoredPosition &stored) {
        const Position &p = stored.position;
        if (p.vatOf)
            return *p.vatOf == position.id && p.gross == before.gross;
        const bool isPlace = p.column == before.column || (p.column == position.column && p.column == fixedAssetColumn);
        return p.rate == VatRate::Np && isPlace && p.gross == before.gross;
    });
    if (m_cost.isZero() || added == positions.end())
        return;
    if (cost.isZero())
        return removePosition(added->id);
    added->position = changeAmount(added->position, Typed::Gross, cost, m_entry.exchange());
    Transaction together(database(), database().firmFolder());
    updatePositionAmounts({*added});
    m_details.follow();
    together.commit();
}

/// A parking fee can equal the VAT of a hotel.
void UndeductedVat::askWhoseVat()
{
    if (m_entry.modes.ImportMode)
        return;
    const std::vector<Position> positions = plainPositionsOf(m_entry.id());
    const std::vector<std::optional<int>> owners = vatCosts(positions);
    bool isAsked = false;
    for (std::size_t i = 0; i < positions.size(); ++i) {
        if (positions[i].vatOf || !owners[i] || *owners[i] == 0)
            continue;
        const bool isVat = confirmed("Koszt " + formatAmount(positions[i].gross)
                                     + " zł jest równy nieodliczanemu VAT z tego dokumentu.\r\rCzy to właśnie ten VAT? "
                                       "(Nie: to osobny zakup, za który też trzeba zapłacić)");
        updateRow("KSIEGPOZ", positions[i].id, {{"@IVatOf", isVat ? *owners[i] : 0}});
        isAsked = true;
    }
    if (isAsked)
        m_details.follow();
}
