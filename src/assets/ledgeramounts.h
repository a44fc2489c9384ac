#pragma once

#include "base/currency.h"
#include "data/codes.h"
#include <optional>

enum class AssetDocument { Purchase = 0, Sale = 1 };

/// The columns in which books have such purchases or sales.
LedgerColumns ledgerColumns(AssetDocument kind, bool forAssets);
/// What a ledger entry has for assets or equipment; none without a position of theirs. Without VAT, unless nobody
/// deducts it. Where assets stand in a column of their own, only that one counts for them.
std::optional<Currency> amountOf(int entry, AssetDocument kind, bool forAssets);
