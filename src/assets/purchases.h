#pragma once

#include "assets/depreciation.h"
#include <QString>
#include <QVariantList>
#include <vector>

// Assets are often listed without their documents, and their invoices stand in the ledger's column of assets. Only one
// that is among the documents of its asset changes the value with it, and so do the supplier's corrections. Which
// belong together is never decided by equal amounts: their user is asked.

/// An invoice that no asset has yet, and an acceptance or improvement without documents that is worth as much.
struct PossiblePurchase {
    enum Fit {
        Exact, ///< or the difference is VAT that isn't deducted, or an exchange difference
        WithDeductedVat, ///< the asset was listed with the VAT, which is deducted
        Roughly
    };

    Fit fit;
    int asset;
    QString name; ///< "SKROT" in capitals, as messages name it
    int operation;
    OperationKind kind;
    QDate done;
    int entry;
    QString number;
    QDate day;
    Currency amount; ///< of the position, or of the whole invoice
    Currency value; ///< of the operation
};

// The nearest in time come first, after those that fit best.
std::vector<PossiblePurchase> purchasesFor(int operation);
std::vector<PossiblePurchase> purchasesIn(int entry);

/// Adds the invoice to the documents of the asset, whose value stays, but for VAT that is deducted: then its user is
/// asked.
void join(const PossiblePurchase &purchase);
/// Offers that for what was just stored. Answers whether anything was joined.
bool offerToJoin(std::vector<PossiblePurchase> purchases);

/// The entries know how many rows of assets and equipment were taken from them: such an entry can't be deleted.
void countLinks(const QVariantList &entries);
