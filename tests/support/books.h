#pragma once

#include "engine/database.h"

/// How much there is of everything. The same numbers make the same books.
struct BooksSize {
    int firms = 1;
    int emptyFirms = 0; ///< beside them, without books
    int contractors = 40;
    int documents = 300; ///< ledger entries of each firm in a year, spread over it
    int year = 2024; ///< the last one
    int years = 1;
    unsigned seed = 1;
};

/// Fills an empty database with firms that could exist: contractors with valid tax numbers; sales and purchases with
/// positions, VAT rows and payments whose sums agree; a cash report for each month with the items that settle them. Use
/// counters are right. The first firm is the current one afterwards.
void makeBooks(Database &database, const BooksSize &size = {});

/// A tax number that passes its checksum.
QString makeNip(int number);
