#pragma once

#include "base/currency.h"
#include <QDate>
#include <QString>
#include <span>

/// "Rodzaj" of an internal document. The numbers are stored.
enum class InternalKind {
    Ordinary, ///< typed by the user
    VehicleCosts,
    Depreciation,
    SalesSummary,
    ExchangeDifferences,
    FarmPurchases,
    BadDebts,
};

/// An amount for one column of the ledger.
struct InternalPosition {
    int column = -1;
    Currency amount;
    QString description{};
    int contract = 0;
    int correctedEntry = 0; ///< of `BadDebts`: the entry whose cost it corrects

    static constexpr int longestDescription = 80;

    bool operator==(const InternalPosition &) const = default;
};

/// What a document says of all its positions.
struct InternalTotal {
    Currency amount; ///< "Kwota": revenue less costs, so that a document of costs is below 0
    QString column; ///< "Kolumna": its name, or "różne"
    bool described = false; ///< "JestOpisWPozycjach"

    bool operator==(const InternalTotal &) const = default;
};

/// `date` decides how the columns are called.
InternalTotal totalOf(std::span<const InternalPosition> positions, QDate date);

/// The number of a document: the proposed one unless another document of its year has it, else the one behind all.
int freeNumber(std::span<const int> taken, int proposed);
/// "7/2014"
QString NrDowoduDW(int number, QDate date);

/// "za okres od 01-03-2014 do 31-03-2014"
QString forPeriod(QDate from, QDate to);
