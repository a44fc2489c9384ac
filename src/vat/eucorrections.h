#pragma once

#include "tax/vatue.h"

// What the user entered for VAT-UEK, kept for the month that is corrected (0 is January; a quarter is kept by its last
// one). Each kind of transaction has a table: UEKDOST, UEKNABY and UEKWEWEX.

QList<EuCorrection> storedEuCorrections(int year, int month);
void storeEuCorrections(int year, int month, const QList<EuCorrection> &corrections);

/// A contractor of the current firm with a VAT number of another EU country.
struct KnownEuContractor {
    QString name;
    EuContractor contractor;
};
QList<KnownEuContractor> euContractors();
