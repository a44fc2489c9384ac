#pragma once

#include "base/currency.h"
#include "data/codes.h"
#include "print/html.h"
#include <array>
#include <vector>

/// A position of the ledger as the summary of revenue and expense lists it.
struct SummedPosition {
    EntryKind kind = EntryKind::None;
    int column = 0;
    VatRate rate = VatRate::Np;
    int purpose = 0;
    Currency net, vat, gross;
};

/// Net, VAT and gross of some positions.
struct PositionSums {
    Currency net, vat, gross;

    PositionSums &operator+=(const PositionSums &other);
    PositionSums &operator+=(const SummedPosition &p) { return *this += PositionSums{p.net, p.vat, p.gross}; }
    bool operator==(const PositionSums &) const = default;
};

/// Sums that stand together, and what they add up to.
struct SumBlock {
    struct Line {
        QString label;
        PositionSums sums;
        bool operator==(const Line &) const = default;
    };
    QString kind; ///< whose they are: the letter of an entry kind, "PZ" purchases, "ST" fixed assets
    std::vector<Line> lines;

    PositionSums total() const;
};

enum LedgerSide { RevenueSide, ExpenseSide };
/// The side on which a column stands; nothing for remarks.
std::optional<LedgerSide> sideOf(int column);

/// Adds up the positions of a period for the end of the summary.
class SideSums {
public:
    void add(const SummedPosition &position);

    std::vector<SumBlock> byRate(LedgerSide side) const; ///< a block for each kind of entry
    std::vector<SumBlock> byPurpose() const; ///< of purchases with VAT, and of the fixed assets among them
    SumBlock byColumn(LedgerSide side) const; ///< labelled with the columns' short names

private:
    using Sums = std::map<int, PositionSums>;
    std::array<std::map<EntryKind, Sums>, 2> m_rates;
    std::array<Sums, 2> m_columns;
    Sums m_purposes, m_assetPurposes;
};
