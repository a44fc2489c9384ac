#pragma once

#include "base/row.h"
#include "core/detailrows.h"
#include "core/qztable.h"
#include "entries/totals.h"
#include "entries/vatrows.h"

// Ledger entries and their details as values, from the file and back. Reading sees what the open transaction has
// written.

EntryFacts factsOf(const Row &entry);
EntryFacts factsOf(const QzTable &entries);
VatEntry vatEntryOf(const Row &entry); ///< what its own columns tell of it
VatEntry vatEntryOf(const QzTable &entries);

/// A position from a row of KSIEGPOZ, stored or typed.
Position positionOf(const QzTable &positions);
/// Writes what differs into the row being typed, amounts of 0 as null.
void writePosition(QzTable &positions, const Position &position);

ColumnValues valuesOf(const Position &position); ///< as KSIEGPOZ keeps it

struct StoredPosition {
    int id;
    Position position;
};
QHash<int, std::vector<StoredPosition>> positionsOf(const QList<int> &entries); ///< by entry
inline std::vector<StoredPosition> positionsOf(int entry)
{
    return positionsOf(QList{entry}).value(entry);
}
std::vector<Position> plainPositionsOf(int entry); ///< without their keys
/// Writes the amounts of positions that were reckoned anew.
void updatePositionAmounts(const std::vector<StoredPosition> &positions);

VatGroup::Kind vatKindOf(int stored); ///< "Rodzaj" of KSIEGVAT
VatRow vatRowOf(const Row &row); ///< from a row of KSIEGVAT
/// The entry's VAT register rows, without corrections of bad debts.
std::vector<VatRow> vatRowsOf(int entry);
struct StoredVatRow {
    int entry;
    bool isDebt; ///< a correction of a bad debt
    VatRow row;
};
/// Those of many entries at once, one after the other, its rows in the order of their keys.
std::vector<StoredVatRow> vatRowsWhere(const QString &condition, const QVariantList &values);
ColumnValues valuesOf(const VatRow &row); ///< as KSIEGVAT keeps it, but for its entry and "Debt"
/// Replaces all of them unless they are already as they should be. Corrections of bad debts go, too, to be reckoned
/// anew; those of closed declarations stay.
void replaceVatRows(int entry, const std::vector<VatRow> &rows);

QVariant valueOrNull(Currency amount); ///< amounts of 0 are stored as null
