#pragma once

#include "internal/generated.h"
#include <optional>

/// The day of a new document, and the period whose entries it holds.
struct DocumentPeriod {
    QDate date, from, to;
};

// Each makes one internal document of a period from the books and marks what it holds, all or nothing. Throws, for the
// user, when there is nothing to hold, or when another document holds a part of the period already. Asks nothing.

StoredInternalDocument makeSalesSummary(const DocumentPeriod &period);
StoredInternalDocument makeFarmPurchases(const DocumentPeriod &period);
StoredInternalDocument makeExchangeDifferences(const DocumentPeriod &period);

/// The VAT of farmers' invoices that should be a cost by now, as it isn't deducted, and is in none of their documents;
/// below 0 these hold too much, as after a credit note.
Currency missingFarmVat(QDate from, QDate to);

/// The first of these days whose exchange difference is in no document, though one could have it: payments may be typed
/// after their month was looked at. Invalid when there is none.
QDate missingExchangeDifference(QDate from, QDate to);

struct BadDebtDocument {
    StoredInternalDocument document;
    int count = 0; ///< of the purchases that it corrects
    Currency amount; ///< of their costs; below 0 it takes more back than it returns
};
BadDebtDocument CorrectCostsForBadDebts(const DocumentPeriod &period);
/// What another such document of the period would change its costs by, with what earlier ones lack; nothing when there
/// would be none. Changes nothing.
std::optional<Currency> missingCostCorrections(const DocumentPeriod &period);
