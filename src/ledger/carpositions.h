#pragma once

#include "ledger/positions.h"
#include <vector>

/// How much VAT of a passenger car is deducted.
struct CarDeduction {
    Currency percent;
    std::optional<Currency> limit; ///< for one car

    Currency of(Currency vat) const;
};

/// What the law allows for documents of that day.
CarDeduction carDeduction(QDate issued);

/// A document of a passenger car, as it is typed.
struct CarDocument {
    EntryKind kind = EntryKind::Purchase;
    bool purchase = false; ///< of the car itself; else its leasing or running costs
    int costColumn = 13; ///< of the ledger, for these
    VatRate rate = VatRate::R23;
    Purpose purpose = Purpose::So; ///< of what is deducted: `So` or `Sm`
    Currency net, vat;
    Currency deducted; ///< of the VAT
};

/// What is deducted and the rest, each with its share of the net amount; a part that is nothing is left out.
std::vector<Position> carPositions(const CarDocument &document);
