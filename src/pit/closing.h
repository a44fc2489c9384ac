#pragma once

#include "pit/taxyear.h"

/// What speaks against closing a period of an owner, firm by firm.
struct UnfinishedBooks {
    QStringList open; ///< firms whose books aren't closed to its end
    QStringList withAdvances; ///< that no final invoice settles yet, though there may be one
    /// Firms with internal documents of the year so far that nobody has put into the ledger, with their numbers.
    QStringList withUnbookedDocuments;
    /// Firms with documents of the period whose revenue stands in columns of another form of tax, with their numbers.
    QStringList withOtherColumns;
    /// Firms of the owner whose revenue of the period is in none of his taxes, as he doesn't pay that one any more.
    QStringList untaxed;
    /// Firms in which nobody has a share any more, with their documents of the period.
    QStringList ofNobody;
    /// Firms with sales of the year so far that wait for a summary of sales, with their numbers.
    QStringList withoutSummary;
    /// Firms whose summaries of sales of the year so far don't fit their sales any more.
    QStringList withChangedSummaries;
    /// Firms whose private vehicles cost something in the year so far that no internal document has, with their months.
    QStringList withoutTripCosts;
    QStringList withChangedDifferences; ///< documents of the current firm whose payments have others by now
    QDate withoutDifference; ///< the first day of the year whose exchange differences the current firm's books lack
    /// What the costs of the current firm lack, or have too much, for purchases that weren't paid in time.
    Currency withoutCostCorrections;
    QStringList withEarlierRates; ///< doubts about entries and money of the current firm; "" where there are none
    /// What the costs of the current firm lack for farmers' invoices of the year so far, or have too much.
    Currency withoutFarmVat;
    QStringList overdueAssets; ///< of the current firm: bought, and overdue since this period, or paid in it too late
    /// The others, whose costs can only be corrected there: with purchases that weren't paid in time.
    QStringList othersWithoutCostCorrections;
    QStringList withoutAssets; ///< firms that bought some this year which they haven't listed, with their documents
    QStringList withDeductedVat; ///< firms whose assets are worth too much by it
    QStringList withUncorrectedAssets; ///< firms whose suppliers lowered prices without a change of the assets' values
    QStringList withSoldAssets; ///< firms that sold some this year which they still list as theirs, with the invoices
    QStringList
        withoutAssetSales; ///< firms whose ledger lacks the sale of assets that left their list, with the prices
    QStringList withoutRests; ///< firms that sold some in the period, and what of them is no cost yet
    /// Firms whose purchases of the period have VAT that is neither deducted nor a cost, with it and their numbers.
    QStringList withVatOutsideCosts;
    QStringList withoutWriteOffs; ///< firms whose assets lack a planned one of the year so far, with their months
    QStringList withUnbookedWriteOffs; ///< the same for those that no internal document has
    /// The current firm with corrected invoices whose assets stayed as they were, unasked.
    QStringList withoutAskedAssets;
    QStringList
        withWriteOffsTakenBack; ///< firms whose costs have some that their assets no longer have, with documents
    QStringList withUnevenShares; ///< partnerships whose partners don't have 100 % together on each of its days
    QStringList withoutClosingStock; ///< at the end of a year: firms with goods, but no stocktaking of that day
    /// Firms that took stock in the period, and whose costs leave out what it was before, as nobody knows with what the
    /// year began.
    QStringList withoutOpeningStock;
    QStringList withOtherOpeningStock; ///< at the end of a year: firms that began it with another stock than they had
};
UnfinishedBooks unfinishedBooks(const TaxYear &year, const TaxPeriod &period);

/// Tells them, and what was typed over the proposed amounts, for `GoOnDespite`. A share without its income throws. Who
/// types documents of the period just now is asked about at once.
QStringList doubtsBeforeClosing(const TaxYear &year, TaxKind settlement, const Row &row);
