#pragma once

#include <QString>

// The fixed list of currencies. Tables keep the place of a currency in it ("NAZWA_NUM"): 0 is the zł, 160 none yet. New
// ones are added at its end.

constexpr int noCurrency = 160;

QString currencyCode(int place); ///< "EUR"; "" outside the list
int currencyPlace(const QString &code); ///< in any case; the first one of two, -1 for none
QString currencyCountry(int place);
/// For how much of it its rates are: 1, 100 or 10000. Stored rates depend on it, so it never changes.
int CurrencyUnit(int place);
