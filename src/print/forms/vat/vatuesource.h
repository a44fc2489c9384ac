#pragma once

#include "tax/declaration.h"

class Dataset;

// What VAT-UE and VAT-UEK are filled from, on paper and as e-declarations, for a row of VAT7 of the current firm. A
// firm that files them monthly says for which month (1 to 12) of the row's year; without one they throw.

Declaration vatUeOf(const Dataset &vat7, std::optional<int> month = {});
/// Throws whom the summary, or its correction, tells of without a VAT number. On paper it can be added by hand.
void checkEuNumbers(const Declaration &print);
/// `number` tells the corrections of a period apart: "1/2013".
Declaration vatUekOf(const Dataset &vat7, const QList<EuCorrection> &corrections, const QString &number,
                     std::optional<int> month = {});
