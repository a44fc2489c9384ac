#pragma once

#include <QString>

/// The member states of the EU as contractors name them: 0 is Poland, up to 27. "DE" for 17; "" outside the list.
QString euCountryCode(int country);
/// 17 for "DE", in any case; -1 for another code.
int euCountryOf(QStringView code);
/// 4 for "Czechy", or what it begins with; -1 for another country.
int euCountryNamed(const QString &beginning);

/// Whether a VAT number has the form that the member state gives it. Without its country code; separators are allowed.
bool hasEuVatForm(int country, const QString &number);
/// A VAT number as contractors keep it: a foreign one behind its country, "DE 123456789"; a Polish one without. Another
/// country in front of it goes.
QString euVatNumber(int country, const QString &typed);
