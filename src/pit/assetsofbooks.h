#pragma once

#include "firms/periods.h"
#include <QStringList>

// What the ledger of a firm tells of bought and sold assets, and their list doesn't know: the numbers of the documents.
// `folder` is the firm's.

/// The first column of each row.
QStringList numbersOf(const QString &sql, const QVariantList &values);

/// What stands in the column of assets is never a cost by itself. Whoever lists his assets without their documents has
/// them with the same value, and whatever VAT isn't deducted; several may have one invoice, or one two of them.
QStringList boughtAssetsNotListed(const QString &folder, const DateSpan &days);
/// Assets that were listed with VAT which is deducted, with both amounts.
QStringList assetsWithDeductedVat(const QString &folder, const DateSpan &days);
/// Suppliers' corrections that lower what an asset in use has cost, and not its value.
QStringList purchaseCorrectionsNotTaken(const QString &folder, const DateSpan &days);
/// Sales of assets in the ledger and in their list that don't belong to each other.
struct AssetSales {
    QStringList stillListed; ///< invoices for assets that are written off further
    QStringList notInvoiced; ///< assets whose price is no revenue, with it: their invoice was deleted, or never typed
};
AssetSales unmatchedAssetSales(const QString &folder, const DateSpan &days);
/// What no write-off takes of assets that were sold, with the amounts. It is a cost once its user has entered it.
QStringList restsNotBooked(const QString &folder, const DateSpan &days);
/// Internal documents that make write-offs a cost which the assets no longer have, with the amounts. What another entry
/// has cancelled isn't one any more.
QStringList writeOffsTakenBack(const QString &folder, const DateSpan &days);
/// Corrected purchases and sales of assets about whose value nobody was asked, as the program ended just then.
QStringList correctedWithoutAsking(const QString &folder);
