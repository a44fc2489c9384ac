#pragma once

#include "base/row.h"

/// A contractor as an item names him.
struct ItemContractor {
    int id = 0; ///< 0: the item names none
    int address = 0; ///< the version of his address that the item has
};

/// Finds the contractor of an item that the invoicing program hands over, as the firm identifies them; makes one who is
/// missing. His roles, country and address follow.
ItemContractor contractorOfItem(const Row &item);
