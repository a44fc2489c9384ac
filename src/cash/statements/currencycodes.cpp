#include "cash/statements/currencycodes.h"

#include "currencies/currencies.h"
#include "currencies/currencylist.h"

int currencyOfCode(const QString &code)
{
    const int place = currencyPlace(code);
    const int known = dataModule<TdtmWaluty>().FindByCode(code);
    if (known > 0 || place < 0 || place == noCurrency)
        return known;
    QzTable currencies("WALUTY");
    currencies.SetSilentFlags(true);
    currencies.open();
    currencies.append();
    currencies["NAZWA_NUM"] = place;
    PostWithFieldCheck(currencies);
    return currencies["@I"].asInteger();
}
