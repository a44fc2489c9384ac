#pragma once

#include "edecl/declaration.h"

// The summaries of transactions with firms in other EU countries, VAT-UE, and their corrections, VAT-UEK. Variant (1)
// holds to 2009, (2) from 2010 to June 2013; the codes of (3) are not known, and it is refused.

/// A firm in another country: its place in the list of EU countries (none: never entered) and its tax number as typed.
struct EuContractor {
    std::optional<int> country;
    QString nip;
};

struct EuVatNumber {
    QString country; ///< two letters
    QString number; ///< without them
    bool operator==(const EuVatNumber &) const = default;
};

/// The country's two letters and the number without them, without separators and without a leading "PL". A contractor
/// in Poland or in no known country throws.
EuVatNumber SplitEuVatNumber(const EuContractor &contractor);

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
};

/// Write the e-declaration for the quarter of a row of VAT7, or for `month` (1 to 12) of its year when the firm files
/// monthly. Missing data throw; then there is no file.
void MakeEVatUE(const QString &path, const Declaration &declaration, const QList<EuSummary> &rows,
                std::optional<int> month = {});
/// False, and no file, when the user gave up correcting: then there are no rows at all.
bool MakeEVatUEK(const QString &path, const Declaration &declaration, const std::optional<QList<EuCorrection>> &rows,
                 std::optional<int> month = {});
