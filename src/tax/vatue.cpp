#include "tax/vatue.h"

#include "base/accounts.h"
#include "base/countries.h"
#include "base/errors.h"

QString euNumberWithout(const QString &country, const QString &nip)
{
    const QString number = NormalizeNip(nip);
    return !country.isEmpty() && number.startsWith(country) ? number.mid(2) : number;
}

EuVatNumber SplitEuVatNumber(const EuContractor &contractor)
{
    const QString about = "Uwaga - kontrahent o numerze NIP " + contractor.nip;
    const QString country = euCountryCode(contractor.country.value_or(-1));
    if (country.isEmpty())
        throw Error(about + " nie ma określonego kraju!");
    if (country == "PL")
        throw Error(about + " jest polskim kontrahentem!");
    return {country, euNumberWithout(country, contractor.nip)};
}
