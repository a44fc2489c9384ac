#pragma once

#include "print/books/entries.h"

// Where the amounts of a ledger entry are counted in each printed book. Every function adds one stored row to the sums
// of its entry.

/// Ledger: 0 sales, 1 other revenue, 2 goods, 3 side costs, 4 advertising within its limit (until 2006), 5 wages, 6
/// other costs, 7 the free column.
void addToLedger(BookSums &sums, int column, Currency net);

/// Lump-sum register: 0 to 5 revenue taxed with 20, 17, 8.5, 5.5, 3 and 10 %, 6 an amount that stands with the remarks.
void addToRevenue(BookSums &sums, int column, Currency net);

/// A row of the VAT register as the printed registers read it.
struct PrintedVatRow {
    EntryKind entry = EntryKind::None;
    int kind = 0; ///< "Rodzaj": 0 purchase, 1 sale, 2 fixed assets
    VatRate rate = VatRate::Np;
    int purpose = 0; ///< "Cel"
    Currency net, vat, gross;
    bool euService = false; ///< "WewExpUsl"
    bool goodsImport = false; ///< "ImpTow"
    bool service28b = false; ///< "ImpUsl28b"
    /// Of a car whose whole net amount is shown: 1 or 2, the purpose of the entry's other purchases; 0 for none.
    int carPurpose = 0;
};

/// Sales: net and VAT at 23, 8 and 5 % (0 to 5), net at 0 %, to travellers, exempt (6 to 8), 9 the VAT due; abroad: 10
/// supplies in the EU, 11 goods, 12 services, 13 of these in the EU.
void addToSales(BookSums &sums, const PrintedVatRow &row, bool taxi);

/// Purchases and fixed assets: net and VAT for taxed and for mixed sales, and what is not deducted (0 to 4, 5 to 9);
/// the VAT not deducted of fuel, cars and others (10 to 12). `wholeCars`: the net of a car counts with the other
/// purchases.
void addToPurchases(BookSums &sums, const PrintedVatRow &row, bool wholeCars);

/// Purchases by rate: net, VAT and gross at 23, 8 and lower rates (0 to 8), net at 0 % and exempt (9, 10), 11 all VAT.
void addToStructure(BookSums &sums, const PrintedVatRow &row);

/// By kind of transaction, net and VAT each: 0 home, 2 acquisitions in the EU, 4 import of goods by art. 33a, 6 import
/// of services, 8 of these by art. 28b, 10 where the buyer settles the tax. 12 is the VAT not deducted of purchases, or
/// all VAT due of `sales`.
void addToTransactions(BookSums &sums, const PrintedVatRow &row, bool sales);
