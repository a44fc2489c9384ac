#pragma once

#include "entries/cars.h"
#include "ledger/entryrates.h"

/// Positions of the current entry as they are typed: a new one has what is usual, and its amounts follow from the first
/// one typed (positions.h).
class TypedPositions {
public:
    TypedPositions(CurrentEntry &entry, EntryDetails &details, EntryRates &rates, QzTable &tblKsgPoz);

    QzTable &tblKsgPoz;

    void beginEdit(); ///< of the entry

    // --- Positions that an entry gets together
    QList<ColumnValues> copyPositions() const; ///< for another entry of this firm
    void pastePositions(const QList<ColumnValues> &copied); ///< into a new entry, amounts as they are
    /// Positions that were reckoned elsewhere, all with this contract; 0 for none.
    void addPositions(const std::vector<Position> &positions, int contract);
    /// They take the place of one that is just being typed.
    void addCar(const CarDocument &car, int branch, int contract);
    /// The undeducted VAT of the position stored last, as a cost: the next one is proposed as if it weren't there.
    void addVatOf(int id, const Position &vat);

private:
    void positionTyped(const std::function<Position(const Position &)> &rule);
    void amountTyped(Typed which, const Field &amount);
    void rateTyped(VatRate rate);
    void columnTyped(const Field &column);
    void newPosition();
    Purpose usualPurpose() const;
    int proposeUsual();
    int proposedColumn() const;
    std::optional<DefaultRate> usualRate(int column) const;
    bool hasChosenRate() const;
    void proposeRate();
    void useRate(VatRate rate);
    bool keepsFarmersRate() const;

    CurrentEntry &m_entry;
    EntryDetails &m_details;
    EntryRates &m_rates;
    QzTable &tblKsiega;
    VatRate m_rate = VatRate::Np; ///< of the position being typed
    QHash<int, Purpose> m_purposes; ///< that positions had with VAT, in this firm; 0: the new one
    QVariant m_column; ///< for which the position being typed had its rate proposed
    QVariant m_lastColumn; ///< of the position stored last in this entry
};
