#pragma once

#include "base/currency.h"
#include <QList>
#include <QString>
#include <optional>

// The summaries of transactions with firms in other EU countries, VAT-UE, and their corrections, VAT-UEK, as paper and
// e-declaration are filled from them.

/// A firm in another country: its place in the list of EU countries (none: never entered) and its tax number as typed.
struct EuContractor {
    std::optional<int> country;
    QString nip;
    int id = 0; ///< of his card, where he has one
    bool operator==(const EuContractor &) const = default;
};

struct EuVatNumber {
    QString country; ///< two letters
    QString number; ///< without them
    bool operator==(const EuVatNumber &) const = default;
};

/// The country's two letters and the number without them, without separators and without a leading "PL". A contractor
/// in Poland or in no known country throws.
EuVatNumber SplitEuVatNumber(const EuContractor &contractor);
/// The same of a number whose country's letters are known; "" for a number without any.
QString euNumberWithout(const QString &country, const QString &nip);

enum class EuTransaction { Delivery, Acquisition, Service };

/// What was traded with one contractor in the period.
struct EuSummary {
    EuTransaction kind;
    EuContractor contractor;
    std::optional<Currency> net;
};

/// What a summary said and what is right.
struct EuCorrection {
    EuTransaction kind;
    std::optional<EuContractor> contractor; ///< whom it really concerns
    EuContractor contractorBefore; ///< whom the summary named
    std::optional<Currency> before;
    Currency after;
    bool triangular = false;
    bool operator==(const EuCorrection &) const = default;
};

/// The summaries or corrections of one kind, in their order.
template <typename EuRow> QList<EuRow> ofKind(QList<EuRow> rows, EuTransaction kind)
{
    rows.removeIf([kind](const EuRow &row) { return row.kind != kind; });
    return rows;
}

/// What VAT-UE and VAT-UEK tell besides the row of VAT7.
struct EuInformation {
    std::optional<int> month; ///< 1 to 12, when the firm files monthly
    QList<EuSummary> summaries = {};
    QList<EuCorrection> corrections = {};
    QString correctionNumber = {}; ///< "1/2013": which VAT-UEK of the period it is
};
