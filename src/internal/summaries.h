#pragma once

#include "internal/document.h"

// The texts and totals of documents that the program makes each month, from the rows that it found. Functions of
// values.

/// What a generated document says and books.
struct Summary {
    QString content;
    std::vector<InternalPosition> positions;
};

/// A line of a summary with one amount.
struct SummaryLine {
    QString number;
    QDate date;
    QString contractor;
    Currency amount;
};

/// Sales that are only in the VAT register, for column 7 of the ledger. `who` heads their buyers.
Summary salesSummary(const std::vector<SummaryLine> &sales);
/// VAT of purchases from farmers that isn't deducted, as a cost.
Summary farmPurchasesSummary(const std::vector<SummaryLine> &purchases);

/// A paid instalment in a foreign currency.
struct PaidInCurrency {
    bool sale = true; ///< else a purchase
    int side = 0; ///< 0 was received, 1 was paid by the firm
    QDate paid, entered;
    int lp = 0; ///< of its entry in the ledger
    QString number, contractor, currency;
    Currency asked; ///< in the currency
    Currency rate, askedPln; ///< of the document
    Currency ratePaid, paidPln;
    Currency difference; ///< "RoznicaKurs": how much more zł were paid than asked for
    Currency ofVat; ///< its part that belongs to VAT, which is neither revenue nor cost
};
/// What is gained is revenue, what is lost a cost; of sales and of purchases apart.
Summary exchangeDifferences(const std::vector<PaidInCurrency> &payments);
