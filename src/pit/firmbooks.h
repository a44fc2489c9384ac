#pragma once

#include "data/codes.h"
#include "entries/columnsums.h"
#include "firms/periods.h"
#include "tax/incometax.h"
#include <vector>

/// A stocktaking in the ledger.
struct StockOnHand {
    int entry = 0; ///< "@I" in KSIEGA
    QDate date;
    Currency value;
};

/// What the ledger of one firm says of a year: the net amounts by day and column. It is read in one go, from the firm's
/// own folder, beside the firm that is open.
class FirmBooks {
public:
    FirmBooks(int firm, int year); ///< a firm without a ledger has empty ones

    Currency sum(QDate from, QDate to, LedgerColumns columns) const;
    std::vector<StockOnHand> stocktakings; ///< in their order
    bool areThere = false; ///< the firm has a ledger here

private:
    DaySums m_net;
};

/// The differences of stock that change the costs of a period: from the stocktaking before its last one up to that.
/// Nothing without two of them.
struct StockChange {
    StockOnHand opening, closing;
    QDate from; ///< the first day that it covers
};
std::optional<StockChange> stockChange(const std::vector<StockOnHand> &stocktakings, const DateSpan &period);
