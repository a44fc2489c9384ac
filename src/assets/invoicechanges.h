#pragma once

#include "base/currency.h"
#include "data/codes.h"
#include <map>

enum class AssetDocument { Purchase = 0, Sale = 1 };

/// What a ledger entry has for assets or equipment.
struct EntryAmounts {
    std::map<int, Currency> positions; ///< by their keys
    bool inAssetColumn = false; ///< where it is no cost
    Currency partlyDeducted; ///< VAT of purchases for taxed and exempt sales, beside them

    Currency total() const;
};

/// The columns in which books have such purchases or sales.
LedgerColumns ledgerColumns(AssetDocument kind, bool forAssets);
/// Without VAT, unless nobody deducts it. Where assets stand in a column of their own, only that one counts for them.
EntryAmounts amountsOf(int entry, AssetDocument kind, bool forAssets);

/// After a correction of the entry, which had `before` for assets: their documents follow it, and the values that these
/// make, as far as its user agrees. As it is stored already, nothing is refused: where a value can't be changed any
/// more, he is offered a correction of the asset.
void followInvoice(int entry, AssetDocument kind, const EntryAmounts &before);
/// An asset was listed with more than its invoice, which is worth `amount` and has just become its document with that
/// value: its user is asked which is right.
void lowerToInvoice(int asset, int entry, Currency amount);
/// After an entry was stored that corrects another one, or lowers what a supplier's assets cost, and didn't before: its
/// user is offered a correction of the asset, too. Answers whether he took it.
bool followCorrectingInvoice(int entry);
