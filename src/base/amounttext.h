#pragma once

#include "base/currency.h"
#include <QString>

// Amounts on printed documents.

enum class Words {
    Syllables = 0, ///< "*jed*dwa*5/100", as on transfer orders
    Hundredths = 2, ///< "dwanaście 05/100"
    Zloty = 3, ///< "dwanaście złotych pięć groszy"
};
/// The amount in Polish words, to the grosz; "zero" is a word in every style. Amounts from a billion (10^12) zł on
/// throw.
QString CurrencyInWords(Words style, Currency amount);
QString HundredsInWords(int number); ///< 0 to 999, each word with a blank after it; "" for 0
QString DigitSyllable(QChar digit); ///< "" for what is no digit

/// A pattern of transfer orders holds one "N" where the amount goes. Without it everything is "after".
QString TextBeforeN(const QString &pattern);
QString TextAfterN(const QString &pattern);
