#include "banks/banks.h"

#include "base/accounts.h"
#include "base/text.h"
#include "core/addressfields.h"
#include "core/typedrows.h"

static const QStringList officeAccounts{"CIT", "VAT", "PIT", "INNE"};

static QVariant bankWithNumber(const QString &number)
{
    return database().value(R"(SELECT "@I" FROM bin."BANK" WHERE "Nr banku"=?1)", {number});
}

QVariant bankOfAccount(const QString &account)
{
    const QString number = bankNumberOf(account);
    const QVariant bank = bankWithNumber(number);
    return bank.isNull() ? bankWithNumber(number + '-') : bank;
}

QString bankName(const QVariant &bank)
{
    return database().value(R"(SELECT "Nazwa" FROM bin."BANK" WHERE "@I"=?1)", {bank}).toString();
}

void bindAccountToBank(QzTable &table)
{
    table["Konto"].onChange +=
        [&table](const Field &account) { table["@IBank"].setValue(bankOfAccount(account.asString())); };
    table["@IBank"].onChange += [&table](const Field &bank) {
        const QString number =
            database().value(R"(SELECT "Nr banku" FROM bin."BANK" WHERE "@I"=?1)", {bank.value()}).toString();
        if (!number.isEmpty() && bankNumberOf(table["Konto"].asString()) != number.left(8))
            table["Konto"] = number;
    };
}

QVariant bankOfTaxOffice(const Dataset &office, const QString &account)
{
    QString known = account;
    for (const QString &kind : officeAccounts)
        if (known.isEmpty())
            known = office[kind].asString();
    return bankWithNumber(bankNumberOf(known));
}

QString TaxOfficeAccount(OfficeAccount kind)
{
    return DM().UrzSkarbT[officeAccounts[int(kind)]].asString();
}

/// In every folder that has tables with such references: the dictionary belongs to all firms.
QSet<int> keysInUse(const QString &dictionary)
{
    QSet<int> used;
    for (const QString &folder : QStringList(database().installationFolder()) + firmFolders())
        for (const Reference &reference : Catalogue::instance().referencesTo(dictionary))
            if (database().tableExists(folder, reference.table))
                for (const auto &[key] : rowsOf<int>(
                         QString(R"(SELECT DISTINCT "%1" FROM %2."%3" WHERE %4)")
                             .arg(reference.column, database().schema(folder), reference.table, reference.when)))
                    used << key;
    return used;
}

TdtmBanks::TdtmBanks() : DataModule("dtmBanks")
{
    QzTable &banks = DM().BankT;
    banks.on.beforePost += [&banks] {
        if (DigitsOnly(banks["Nr banku"].asString().left(8)).size() != 8)
            throw Error("Nr banku musi się składać z ośmiu cyfr");
    };
    banks.on.beforeDelete += [&banks] { // the use counter has refused for all others; contractors aren't counted
        if (keysInUse("BANK").contains(banks["@I"].asInteger()))
            throw Error("Tej pozycji nie można usunąć, gdyż jest ona używana w oknie KONTRAHENCI.");
    };
    bindAccounts();
    bindTaxOffices();
}

void TdtmBanks::bindTaxOffices()
{
    QzTable &office = DM().UrzSkarbT;
    office.setIndexName("Nazwa urzędu skarbowego");
    office.on.newRecord += [&office] {
        if (!office.FillFromBuffer)
            office["Domyślny"] = int(officeAccounts.indexOf("VAT"));
    };
    office.on.beforePost += [&office] {
        for (const QString &kind : officeAccounts)
            if (office[kind].value() != office[kind].oldValue())
                CheckBankAccountField(office, kind, "Lk" + kind);
    };
    office.on.calcFields += [&office] {
        for (const QString &kind : officeAccounts)
            office["Lk" + kind] = NrbCheckDigits(office[kind].asString(), AccountText::Whole);
    };
    for (const QString &kind : officeAccounts + QStringList("DJB"))
        office[kind].onChange +=
            [&office](const Field &account) { office["@IBank"].setValue(bankOfTaxOffice(office, account.asString())); };
}
