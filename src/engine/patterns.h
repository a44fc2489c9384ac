#pragma once

#include <QString>

class Currency;

// Display formats of fields.

/// An amount or number by a pattern: ",0.00" with thousands separators and two places, "0.00##" two to four, "00000"
/// with leading zeros, "00#" too; "positive;negative;zero" for three patterns; 'text' in quotes as it stands.
QString formatByPattern(const QString &pattern, Currency number);
QString formatByPattern(const QString &pattern, double number);
