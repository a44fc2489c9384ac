#include "cash/invoicing/transfercontractors.h"

#include "base/accounts.h"
#include "base/clock.h"
#include "cash/statements/currencycodes.h"
#include "contractors/kdm.h"
#include "data/dm.h"

/// Stands on the contractor that is meant; false when there is none.
static bool find(QzTable &contractors, const QString &name, const QString &nip, const Row &item)
{
    TKDM &kdm = dataModule<TKDM>();
    const int identify = DM().CurrentFirmValue("ImportIdent").toInt();
    if (identify == TKDM::ByAccount) {
        const QString buyers = item["KontoOdbiorcy"].asString(), suppliers = item["KontoDostawcy"].asString();
        if (buyers.isEmpty() && suppliers.isEmpty())
            throw Error("Brak konta rozrachunkowego kontrahenta " + name);
        for (const QString &account : {buyers, suppliers})
            if (!account.isEmpty() && kdm.FindKontrahent(contractors, name, TKDM::ByAccount, account, nip))
                return true;
    }
    // The same short name counts where nothing speaks against it.
    const bool isFound = (identify != TKDM::ByAccount && kdm.FindKontrahent(contractors, name, identify, {}, nip))
        || (kdm.FindKontrahent(contractors, name, TKDM::BySkrot, {}, nip)
            && (nip.isEmpty() || contractors["Nip1"].asString().isEmpty()));
    return isFound && (identify == TKDM::BySkrot || TKDM::mayBeSame(contractors, nip, item["Dane"].asString()));
}

static void takeRoles(QzTable &contractors, const Row &item)
{
    for (const char *role : {"Odbiorca", "Dostawca", "Inny"})
        if (item[role].asBoolean() && !contractors[role].asBoolean())
            contractors[role] = true;
    bool isNumber = false;
    const int country = item["Kraj"].asString().toInt(&isNumber);
    if (isNumber && country >= 0 && country <= 27 && contractors["Kraj"].asInteger() != country)
        contractors["Kraj"] = country;
}

static int knownAddress(int contractor, const QString &address)
{
    return database()
        .value("SELECT max(\"@I\") FROM " + dataModule<TKDM>().AdresKontrT.sqlName()
                   + R"( WHERE "@IKontr"=?1 AND "Dane"=?2)",
               {contractor, address})
        .toInt();
}

ItemContractor contractorOfItem(const Row &item)
{
    TKDM &kdm = dataModule<TKDM>();
    QzTable &contractors = kdm.KontrT;
    contractors.EnsureOpen();
    const FilteredMeanwhile all(contractors, {});
    const SilentMeanwhile silent(contractors);
    const QString name = item["Skrot"].asString().left(contractors["Skrot"].size());
    const QString nip = item["Nip"].asString().left(contractors["Nip"].size());
    if (name.isEmpty() && nip.isEmpty())
        return {};

    if (find(contractors, name, nip, item)) {
        EditWithRetry(contractors);
    } else {
        contractors.append();
        contractors["Skrot"] = name;
        contractors["@IWaluta"] = currencyOfCode(item["WalutaKontrahenta"].asString());
        contractors["Staly"] = DM().IsFullAccounting();
        contractors["@F7"] = 254;
        contractors["@F7DataCzas"] = Clock::now();
    }
    if (contractors["Nip1"].asString().isEmpty() && !nip.isEmpty()) {
        contractors["Nip"] = nip;
        contractors["Nip1"] = NormalizeNip(nip);
    }
    takeRoles(contractors, item);
    const int id = contractors["@I"].asInteger();
    const QString address = item["Dane"].asString();
    if (!address.isEmpty() && knownAddress(id, address) == 0)
        contractors["Dane"] = address;
    if (contractors.modified())
        PostWithFieldCheck(contractors);
    else
        contractors.cancel();
    const int known = address.isEmpty() ? 0 : knownAddress(id, address);
    return {id, known > 0 ? known : kdm.CurrentAddressId(id)};
}
