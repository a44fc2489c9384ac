#include "ledger/undeductedvat.h"

#include "base/formats.h"
#include "base/row.h"
#include "core/fieldhelpers.h"
#include "core/messages.h"
#include "ledger/carpositions.h"
#include "ledger/storedrows.h"
#include "ledger/totals.h"
#include <QScopedValueRollback>

UndeductedVat::UndeductedVat(CurrentEntry &entry, EntryDetails &details, TypedPositions &positions)
    : m_entry(entry), m_details(details), m_positions(positions), tblKsgPoz(positions.tblKsgPoz)
{
    tblKsgPoz.on.beforePost += [this] {
        m_position = positionOf(tblKsgPoz);
        m_isNew = tblKsgPoz.state() == DatasetState::Insert;
        m_cost = m_isNew ? Currency() : costBefore(m_position.purpose);
    };
    tblKsgPoz.on.afterPost += [this] { positionStored(); };
}

void UndeductedVat::positionStored()
{
    const Position p = m_position; // adding another one changes it
    const bool isNew = std::exchange(m_isNew, false);
    if (isDeducted(p.purpose) && m_cost.isZero())
        return;
    const bool staysCost = p.purpose == Purpose::Bo && !m_cost.isZero(); // still nobody deducts it
    const Currency cost = staysCost ? p.vat : vatAsCost(p.purpose, p.vat, BooksOfFirm());
    if (!cost.isZero() && (isNew || m_cost.isZero())) {
        m_positions.addBeside(positionOfVat(p.vat, m_entry.Kind(), BooksOfFirm(), m_entry.exchange()));
    } else if (cost != m_cost) {
        correctCost(p, cost);
        m_details.refresh();
        m_details.SetPositionsChanged();
    }
}

/// What stands among the costs for the VAT of the position as it was. Without deduction that is what the user booked,
/// and only asked for when the program is about to do it.
Currency UndeductedVat::costBefore(Purpose now) const
{
    const Purpose before = Purpose(tblKsgPoz["Cel"].oldValue().toInt());
    const Currency vat = RowValue(tblKsgPoz["Vat"].oldValue()).asCurrency();
    const bool isDeductedNow = isDeducted(now);
    if (before != Purpose::Bo || (!isDeductedNow && vatAsCost(now, vat, BooksOfFirm()).isZero()))
        return vatAsCost(before, vat, BooksOfFirm());
    const std::vector<StoredPosition> stored = PositionsOf(m_entry.id());
    std::vector<Position> positions;
    for (const StoredPosition &one : stored)
        positions.push_back(one.position);
    const auto same = std::ranges::find(stored, tblKsgPoz["@I"].asInteger(), &StoredPosition::id);
    const bool isBooked = same != stored.end() && vatBookedBeside(positions)[std::size_t(same - stored.begin())];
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
    const int entry = m_entry.id();
    const Position before = positionOfVat(m_cost, m_entry.Kind(), BooksOfFirm(), m_entry.exchange());
    std::vector<StoredPosition> positions = PositionsOf(entry);
    const auto added = std::ranges::find_if(positions, [&](const StoredPosition &stored) {
        const Position &p = stored.position;
        const bool isPlace = p.column == before.column || (p.column == position.column && p.column == fixedAssetColumn);
        return p.rate == VatRate::Np && isPlace && p.gross == before.gross;
    });
    if (m_cost.isZero() || added == positions.end())
        return;
    if (cost.isZero()) {
        const PositionKept here(tblKsgPoz);
        const QScopedValueRollback unasked(tblKsgPoz.BeforeDeleteConfirmation, false);
        if (tblKsgPoz.Locate("@I", {added->id}))
            tblKsgPoz.remove();
        return;
    }
    added->position = changeAmount(added->position, Typed::Gross, cost, m_entry.exchange());
    Transaction together(database(), database().firmFolder());
    UpdatePositionAmounts({*added});
    m_details.storeSettled(entry);
    together.commit();
}
