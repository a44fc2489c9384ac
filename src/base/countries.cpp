#include "base/countries.h"

#include <QStringList>

static const QStringList &codes()
{
    static const QStringList codes{"PL", "AT", "BE", "CY", "CZ", "DK", "EE", "FI", "FR", "EL", "ES", "NL", "IE", "LT",
                                   "LU", "LV", "MT", "DE", "IT", "PT", "SK", "SI", "SE", "HU", "GB", "BG", "RO", "HR"};
    return codes;
}

QString EuCountryCode(int country)
{
    return codes().value(country);
}

int EuCountryOf(QStringView code)
{
    return int(codes().indexOf(code.toString().toUpper()));
}
