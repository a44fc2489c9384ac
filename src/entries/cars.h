#pragma once

#include "entries/books.h"
#include "entries/positions.h"
#include <QDate>
#include <QHash>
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
    int costColumn = otherCostsColumn; ///< of the ledger, for these
    VatRate rate = VatRate::R23;
    Purpose purpose = Purpose::So; ///< of what is deducted: `So` or `Sm`
    Currency net, vat;
    Currency deducted; ///< of the VAT
};

/// What is deducted and the rest, each with its share of the net amount; a part that is nothing is left out.
std::vector<Position> carPositions(const CarDocument &document);

/// Without full accounting the VAT of fuel and cars that is not deducted is a cost, with a position of its own. 0: it
/// needs none.
Currency vatAsCost(Purpose purpose, Currency vat, const Books &books);
/// The one with that cost, in an entry of that kind.
Position positionOfVat(Currency cost, EntryKind kind, const Books &books, const ExchangeRate &exchange);

/// What the other purchases of entries with cars are for: 1 taxed sales, 2 mixed ones ("Cel" of KSIEGPOZ), by the "@I"
/// of the entry. Of entries with VAT settled between the two days. Registers and declarations need it where the whole
/// net amount of a car is declared; they can't be made from an entry that has both purposes, which is an error.
QHash<int, int> purposesBesideCars(QDate from, QDate to);
