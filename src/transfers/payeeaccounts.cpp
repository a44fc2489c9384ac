#include "transfers/payeeaccounts.h"

#include "banks/banks.h"
#include "base/accounts.h"
#include "core/typedrows.h"
#include "data/dm.h"
#include "transfers/accountforms.h"
#include "transfers/transferrules.h"

// --- Contractors

QString contractorsAccount(int contractor, int currency, int chosen)
{
    QString found = database()
                        .value("SELECT \"BankKonto\" FROM " + sqlNameOf("KONTRAH") + R"( WHERE "@I"=?1)", {contractor})
                        .toString();
    const bool byCurrency = HasBankAccountMarker() && DM().CurrenciesOn();
    bool hasDefault = false;
    for (const auto &[id, number, itsCurrency, isDefault, ofStatement] :
         rowsOf<int, QString, int, bool, bool>(R"(SELECT "@I","BankKonto","@IWaluta","Domyslny","Wlasne" FROM )"
                                                   + sqlNameOf("KONTAB") + R"( WHERE "@IKontr"=?1 ORDER BY "@I")",
                                               {contractor})) {
        if (byCurrency && (itsCurrency == 0 ? DM().zlotyId() : itsCurrency) != currency)
            continue;
        if (id == chosen)
            return number;
        if (byCurrency && (isDefault || (!hasDefault && !ofStatement))) // somebody else may have paid from it
            found = number;
        hasDefault = hasDefault || isDefault;
    }
    return found;
}

// --- Tax offices

QString taxAccountOf(const Row &transfer)
{
    const int kind = transfer["@IRodzajRachunku"].asInteger();
    if (transfer["Rodzaj"].asInteger() != int(TransferKind::Tax) || kind < 0 || kind > 3)
        return {};
    if (kind != int(OfficeAccount::Other) && transfer["Data"].asDate() >= ownTaxAccounts) {
        const bool byNip = transfer["Typ identyfikatora"].asString() == "N";
        return ownTaxAccount(transfer[byNip ? "NIP płatnika" : "Identyfikator uzupełn."].asString());
    }
    static constexpr const char *columns[]{"CIT", "VAT", "PIT", "INNE"};
    return database()
        .value(QString(R"(SELECT "%1" FROM bin."URZSKARB" WHERE "@I"=?1)").arg(columns[kind]),
               {transfer["@IOdbiorca"].asInteger()})
        .toString();
}

ColumnValues officeAccountValues(const Row &transfer)
{
    const QString payee = transfer["Nr rachunku odbiorcy"].asString();
    if (isToOwnZusAccount(transfer) && (payee.isEmpty() || payee.startsWith("26-139-")))
        return payeeAccountValues(ownZusAccount(transfer["NIP płatnika"].asString())); // empty until it is typed once
    if (transfer["Rodzaj"].asInteger() == int(TransferKind::Tax) && transfer["Data"].asDate() >= ownTaxAccounts)
        if (const QString account = taxAccountOf(transfer); !account.isEmpty())
            return payeeAccountValues(account);
    return {};
}

// --- Payers at ZUS

QString ownZusAccount(const QString &nip, const QString &transfers)
{
    for (const auto &[check, bank, rest] : rowsOf<QString, QString, QString>(
             R"(SELECT "Lk","Nr banku","Nr rachunku odbiorcy" FROM )" + transfers
                 + R"( WHERE "Zus"=1 AND "NIP płatnika"=?1 AND "Data">=?2 ORDER BY "@I" DESC)",
             {nip, ownZusAccounts}))
        if (const QString account = check + bank + rest; IsValidNrb(account))
            return account;
    return {};
}
