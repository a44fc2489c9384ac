/*
 * Guards the currencies in use: storing a row checks that its currency is given, may be changed
 * and is not there twice, and deleting one spares the zł and takes the currency's rates along.
 */
#include "data/currencies.h"

#include "data/dm.h"

constexpr int noCurrency = 160; // the last of the codes, "?"

TdtmWaluty::TdtmWaluty() : DataModule("dtmWaluty")
{
    tblWaluty.on.beforePost += [this] {
        const Field &code = tblWaluty["NAZWA_NUM"];
        if (code.isNull() || code.asInteger() == noCurrency)
            throw Error("Nieokreślona waluta");
        // An old value of 0 is the zł, which therefore can't be turned into another currency.
        if (tblWaluty.state() == DatasetState::Edit && code.value() != code.oldValue()
            && (code.oldValue().toInt() == 0 || tblWaluty["@UC"].asInteger() > 0))
            throw Error("Nie można zmienić waluty, która jest używana.");
        // The row itself is left out of the search, so storing it again with its code unchanged is
        // no duplicate.
        if (!database()
                 .value(R"(SELECT 1 FROM bin."WALUTY" WHERE "NAZWA_NUM"=?1 AND "@I"<>?2)",
                        {code.value(), tblWaluty["@I"].value()})
                 .isNull())
            throw Error("Taka pozycja już istnieje");
    };
    tblWaluty.on.beforeDelete += [this] {
        if (tblWaluty["@I"].asInteger() == DM().ZlotyId())
            throw Error("Nie można usunąć waluty PLN.");
    };
    tblWaluty.inside.beforeDelete +=
        [this] { database().exec(R"(DELETE FROM bin."WALPOZ" WHERE "@I_WALUTY"=?1)", {tblWaluty["@I"].value()}); };
}
