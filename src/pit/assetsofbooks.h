#pragma once

#include "firms/periods.h"
#include <QStringList>

// What the ledger of a firm tells of bought and sold assets, and their list doesn't know: the numbers of the documents.
// `folder` is the firm's.

/// The first column of each row.
QStringList numbersOf(const QString &sql, const QVariantList &values);

/// What stands in the column of assets is never a cost by itself. Whoever lists his assets without their documents has
/// them with the same value, and whatever VAT isn't deducted.
QStringList boughtAssetsNotListed(const QString &folder, const DateSpan &days);
/// Suppliers' corrections that lower what an asset in use has cost, and not its value.
QStringList purchaseCorrectionsNotTaken(const QString &folder, const DateSpan &days);
/// What wasn't written off of a sold asset is a cost once its list tells the sale.
QStringList soldAssetsStillListed(const QString &folder, const DateSpan &days);
