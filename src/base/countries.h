#pragma once

#include <QString>

/// The member states of the EU as contractors name them: 0 is Poland, up to 27. "DE" for 17; "" outside the list.
QString EuCountryCode(int country);
/// 17 for "DE", in any case; -1 for another code.
int EuCountryOf(QStringView code);
