#pragma once

#include "internal/document.h"
#include <optional>

/// A summary of sales or a document of farmers' VAT whose entries were corrected, moved or deleted after it was made.
struct ChangedDocument {
    int id = 0;
    QString number; ///< "nr 3/2014 z dnia 31-03-2014"
    Currency surplus; ///< how much more it holds than its entries have now; below 0: how much less
    /// It can be brought in line where it lies: nobody split it or changed its amount, and something is left of it.
    bool canFollow = false;
    bool isBooked = false;

    QString text() const; ///< "nr 3/2014 z dnia 31-03-2014: o 50,00 zł za dużo"
};
std::optional<ChangedDocument> changeOf(int document);
/// Those that cover one of these days.
std::vector<ChangedDocument> changedDocuments(InternalKind kind, QDate from, QDate to);

/// Makes one that can follow hold what its entries have now, in the ledger, too. Sales that don't belong to it any more
/// are free for another one. Asks nothing; throws in a closed period and while an entry is typed.
void FollowEntries(int document);

/// Tells that it doesn't fit its entries any more, and makes it follow them when its user wants so.
void OfferToFollow(int document);
