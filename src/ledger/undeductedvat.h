#pragma once

#include "ledger/typedpositions.h"

/// Purchases whose VAT nobody deducts, and which isn't among the costs, either.
struct VatOutsideCosts {
    QStringList numbers;
    Currency vat; ///< of them all
};
/// Those that the firm in that folder entered on these days. Assets have it in their value, and farmers' invoices in an
/// internal document.
VatOutsideCosts vatOutsideCosts(const QString &folder, QDate from, QDate to);

/// VAT that isn't deducted, of fuel and cars above all, stands among the costs as a position of its own. It comes with
/// the position that has the VAT, follows it and goes with it. Whether a cost that its user typed is such a VAT, he is
/// asked.
class UndeductedVat {
public:
    UndeductedVat(CurrentEntry &entry, EntryDetails &details, TypedPositions &positions);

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
