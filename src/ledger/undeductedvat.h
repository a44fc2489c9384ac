#pragma once

#include "ledger/typedpositions.h"

/// VAT that isn't deducted, of fuel and cars above all, stands among the costs as a position of its own. It comes with
/// the position that has the VAT, follows it and goes with it. Whether a cost that its user typed is such a VAT, he is
/// asked.
class UndeductedVat {
public:
    UndeductedVat(CurrentEntry &entry, EntryDetails &details, TypedPositions &positions);

    // --- With the position that has the VAT
    void beforePost();
    void afterPost();
    void beforeDelete();
    void afterDelete();

private:
    void positionStored();
    Currency costBefore(Purpose now) const;
    void correctCost(const Position &position, Currency cost);
    int costOf(const Position &position) const;
    void askWhoseVat();
    void removePosition(int id);

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    TypedPositions &m_positions;
    QzTable &tblKsgPoz;
    Position m_position; ///< the one being stored
    bool m_isNew = false;
    Currency m_cost; ///< what stood among the costs for it before this edit
    int m_costOfDeleted = 0; ///< the position that goes with the one being deleted
};
