#include "transfers/createtransfers.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/text.h"
#include "core/messages.h"
#include "core/session.h"
#include "data/banks.h"
#include "data/currencies.h"
#include "transfers/accountforms.h"
#include "transfers/przdm.h"

namespace {

/// The orders of one firm, which need not be the current one.
class Orders {
public:
    explicit Orders(int firm)
        : m_folder(database().root() + '/'
                   + database().value(R"(SELECT "Katalog" FROM bin."FIRM" WHERE "@I"=?1)", {firm}).toString()),
          m_isCurrent(firm == session().firm().number), m_table("NPRZELEW")
    {
        if (!database().tableExists(m_folder, "NPRZELEW"))
            throw Error("Firma, z której rachunku mają być płacone przelewy, nie ma jeszcze swoich danych. "
                        "Wybierz ją najpierw do pracy.");
        m_table.KeepDatabaseName = true;
        m_table.setDatabaseName(m_folder);
        m_table.SetSilent(true);
        m_table.open();
    }

    /// The transfers of earlier declarations with these values.
    QList<Row> earlier(const QString &condition, const QVariantList &values) const
    {
        QList<Row> found;
        for (const QVariantList &row :
             database().select(R"(SELECT "@I","Data","Kwota" FROM )" + database().schema(m_folder)
                                   + R"(."NPRZELEW" WHERE )" + condition + R"( ORDER BY "@I")",
                               values))
            found << Row{{"@I", row[0]},
                         {"Data", row[1].toDate()},
                         {"Kwota", QVariant::fromValue(Currency::fromDouble(row[2].toDouble()))}};
        return found;
    }

    /// Takes the old ones away and adds the new ones, all or nothing.
    int replace(const QList<Row> &old, const QList<ColumnValues> &transfers)
    {
        Transaction transaction(database(), m_folder);
        for (const Row &row : old)
            database().exec("DELETE FROM " + database().schema(m_folder) + R"(."NPRZELEW" WHERE "@I"=?1)",
                            {row["@I"].value()});
        for (const ColumnValues &values : transfers) {
            m_table.append();
            for (const auto &[column, value] : values)
                m_table[column].setValue(value);
            m_table.post();
        }
        transaction.commit();
        if (QzTable &shown = dataModule<TPrzDM>().NPrzelewT; m_isCurrent && shown.active() && !shown.isEditing())
            shown.refresh();
        return int(transfers.size());
    }

private:
    QString m_folder;
    bool m_isCurrent;
    QzTable m_table;
};

ColumnValues commonValues(const PayingAccount &from, TransferKind kind)
{
    ColumnValues values{{"WP", "P"},
                        {"Waluta", "PLN"},
                        {"Wyeksportowany", false},
                        {"Rodzaj", int(kind)},
                        {"Zus", kind == TransferKind::Zus},
                        {"@Kontrahent", kind != TransferKind::Tax},
                        {"Data", from.date},
                        {"@Miesiac", from.date.month()},
                        {"@IBankAccZlec", from.id}};
    return values + payerAccountValues(from.number);
}

void agreeToReplace(const QString &question)
{
    if (ConfirmMsg(question) != Answer::Yes)
        throw AbortError();
}

/// The office's account for that tax, or the payer's own one.
QString accountFor(const TPrzelPitRec &tax, TaxOfPayer kind, const QVariantList &office)
{
    if (tax.from.date >= ownTaxAccounts)
        if (const QString own = ownTaxAccount(tax.nip); !own.isEmpty())
            return own;
    return office.value(kind == TaxOfPayer::Vat ? 3 : 4).toString();
}

} // namespace

int CreateTaxTransfer(const TPrzelPitRec &tax, TaxOfPayer kind, int firm)
{
    Orders orders(firm);
    const QString nip = DigitsOnly(tax.nip);
    // Quarters of VAT-7D were "D" once, which is a period of ten days.
    const QList<Row> old = orders.earlier(R"("Rodzaj"=1 AND "NIP płatnika"=?1 AND "Rok"=?2 AND "Nr okresu"=?3
                                             AND "Tytułem 1"=?4 AND ("Typ okresu"=?5 OR ("Typ okresu"='D' AND ?5='K')))",
                                          {nip, tax.year % 100, tax.period, tax.symbol, tax.periodType});
    if (!old.isEmpty())
        agreeToReplace("Przelew o symbolu " + tax.symbol + " za okres " + QString::number(tax.year) + tax.periodType
                       + tax.period + " został już sporządzony w dniu " + formatDate(old[0]["Data"].asDate())
                       + " na kwotę " + formatAmount(old[0]["Kwota"].asCurrency())
                       + ".\rUsunąć go i utworzyć nowy przelew?");
    QList<ColumnValues> transfers;
    if (tax.amount.sign() > 0) {
        const auto offices = database().select(
            R"(SELECT "@I","Nazwa 1","Nazwa 2","VAT","PIT" FROM bin."URZSKARB" WHERE "@I"=?1)", {tax.taxOffice});
        ColumnValues values = commonValues(tax.from, TransferKind::Tax);
        if (!offices.isEmpty())
            values << ColumnValues{{"@IOdbiorca", offices[0][0]},
                                   {"Nazwa odbiorcy 1", offices[0][1]},
                                   {"Nazwa odbiorcy 2", offices[0][2]}};
        values << payeeAccountValues(accountFor(tax, kind, offices.value(0)));
        values << ColumnValues{{"@IRodzajRachunku", int(kind)},
                               {"NIP płatnika", nip},
                               {"Typ identyfikatora", "N"},
                               {"Rok", tax.year % 100},
                               {"Typ okresu", tax.periodType},
                               {"Nr okresu", tax.period},
                               {"Tytułem 1", tax.symbol},
                               {"Kwota", QVariant::fromValue(tax.amount)},
                               {"Nazwa zleceniodawcy 1", tax.payerName1.left(transferNameLength)},
                               {"Nazwa zleceniodawcy 2", tax.payerName2.left(transferNameLength)}};
        transfers << values;
    }
    return orders.replace(old, transfers);
}

int CreateZusTransfers(const TPrzelZusRec &zus, int firm)
{
    Orders orders(firm);
    const QString nip = DigitsOnly(zus.nip), name = zus.payerName.left(transferNameLength);
    const QString period = QString::number(zus.month).rightJustified(2, u'0') + QString::number(zus.year);
    const QList<Row> old = orders.earlier(R"("Zus"=1 AND "NIP płatnika"=?1 AND "Deklaracja"=?2
                                             AND "Numer deklaracji"=?3 AND "Nazwa zleceniodawcy 1"=?4)",
                                          {nip, period, zus.declarationNumber, name});
    if (!old.isEmpty())
        agreeToReplace("Przelewy do ZUS za okres " + period + " zostały już sporządzone w dniu "
                       + formatDate(old[0]["Data"].asDate()) + ".\rUsunąć je i utworzyć nowe przelewy?");

    const bool ownAccount = zus.from.date >= ownZusAccounts;
    const Currency funds = zus.labourFund + zus.guaranteedBenefits;
    QList<std::pair<Currency, const char *>> parts{{zus.social, "US"}, {zus.health, "UZ"}, {funds, "FP"}};
    if (ownAccount)
        parts = {{positive(zus.social) + positive(zus.health) + positive(funds), "US"}};
    QList<ColumnValues> transfers;
    for (const auto &[amount, account] : parts) {
        if (amount.sign() <= 0)
            continue;
        ColumnValues values = commonValues(zus.from, TransferKind::Zus);
        values << ColumnValues{{"Nazwa zleceniodawcy 1", name},
                               {"Nazwa zleceniodawcy 2", zus.payerName.mid(transferNameLength, transferNameLength)},
                               {"NIP płatnika", nip},
                               {"Typ ident.uzupełn.", zus.identifierType},
                               {"Identyfikator uzupełn.", zus.identifier},
                               {"Typ wpłaty", zus.paymentType},
                               {"Deklaracja", period},
                               {"Numer deklaracji", zus.declarationNumber},
                               {"Kwota", QVariant::fromValue(amount)},
                               {"Nr rachunku ZUS", account}};
        if (ownAccount)
            values << payeeAccountValues(ownZusAccount(nip));
        Row row;
        for (const auto &[column, value] : values)
            row.set(column, value);
        transfers << values + completedTransfer(row, zus.from.date);
    }
    return orders.replace(old, transfers);
}

void CreateLedgerTransfer(const TPrzelZwyklyRec &payment)
{
    const TransferPayer payer = currentPayer();
    ColumnValues values = commonValues(payment.from, TransferKind::Ordinary);
    values << payeeAccountValues(payment.payeeAccount);
    values << ColumnValues{{"Waluta", payment.currency},
                           {"Kwota", QVariant::fromValue(payment.amount)},
                           {"Nazwa zleceniodawcy 1", payer.name1.left(transferNameLength)},
                           {"Nazwa zleceniodawcy 2", payer.name2.left(transferNameLength)},
                           {"Nazwa odbiorcy 1", payment.payeeName1.left(transferNameLength)},
                           {"Nazwa odbiorcy 2", payment.payeeName2.left(transferNameLength)},
                           {"@IOdbiorca", payment.payee > 0 ? QVariant(payment.payee) : QVariant()},
                           {"Tytułem 1", payment.title.left(transferNameLength)}};
    Orders(session().firm().number).replace({}, {values});
}

QDate preparedOn(const TPrzelZwyklyRec &payment)
{
    for (const QVariantList &row :
         database().select(R"(SELECT "Data","Kwota" FROM firm."NPRZELEW" WHERE "Rodzaj"=0 AND "@Kontrahent"=1
                              AND "@IOdbiorca"=?1 AND "Tytułem 1"=?2 AND "Waluta"=?3 ORDER BY "@I" DESC)",
                           {payment.payee, payment.title.left(transferNameLength), payment.currency}))
        if (Currency::fromDouble(row[1].toDouble()) == payment.amount)
            return row[0].toDate();
    return {};
}

// --- Payments of the ledger

namespace {

struct ContractorAccount {
    int id;
    QString number;
    int currency; ///< 0: any, which means złotys
    bool isDefault;
};

/// The one that the entry names, else the default one, else another one in that currency, else `usual`.
QString accountIn(int currency, const QList<ContractorAccount> &accounts, int chosen, const QString &usual)
{
    QString found = usual;
    bool hasDefault = false;
    for (const ContractorAccount &account : accounts) {
        if ((account.currency == 0 ? DM().ZlotyId() : account.currency) != currency)
            continue;
        if (account.id == chosen)
            return account.number;
        if (account.isDefault || !hasDefault)
            found = account.number;
        hasDefault = hasDefault || account.isDefault;
    }
    return found;
}

QList<ContractorAccount> accountsOf(int contractor)
{
    QList<ContractorAccount> accounts;
    const QString table = database().schema(folderOf("KONTAB")) + R"(."KONTAB")";
    for (const QVariantList &row : database().select(R"(SELECT "@I","BankKonto","@IWaluta","Domyslny" FROM )" + table
                                                         + R"( WHERE "@IKontr"=?1 ORDER BY "@I")",
                                                     {contractor}))
        accounts << ContractorAccount{row[0].toInt(), row[1].toString(), row[2].toInt(), row[3].toBool()};
    return accounts;
}

} // namespace

DuePayments duePayments(const QList<int> &payments)
{
    DuePayments due;
    const QString contractors = database().schema(folderOf("KONTRAH")) + R"(."KONTRAH")";
    const bool byCurrency = HasBankAccountMarker() && DM().CurrenciesOn();
    for (const int id : payments) {
        const auto rows = database().select(
            R"(SELECT p."ToPayWaluta", p."@IWalutaToPay", coalesce(k."Nr dowodu", p."Nr_faktury"), k."@IKontoBankowe",
                      coalesce(k."@IKontrah", p."@IKontrah")
               FROM firm."PLATNOSC" p LEFT JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc"
               WHERE p."@I"=?1 AND p."Rodzaj"=1 AND coalesce(p."Paid",0)=0 AND coalesce(p."@IKP",0)=0
                     AND coalesce(p."@IKomp",0)=0)",
            {id});
        if (rows.isEmpty())
            continue;
        const QVariantList &row = rows[0];
        const auto payee = database().select(R"(SELECT "@I","BankKonto","Nazwa 1","Nazwa 2" FROM )" + contractors
                                                 + R"( WHERE "@I"=?1)",
                                             {row[4].toInt()});
        if (payee.isEmpty()) {
            due.leftOut << row[2].toString();
            continue;
        }
        const int currency = row[1].toInt() == 0 ? DM().ZlotyId() : row[1].toInt(), chosen = row[3].toInt();
        const QList<ContractorAccount> accounts = accountsOf(row[4].toInt());
        TPrzelZwyklyRec transfer;
        transfer.payeeAccount = payee[0][1].toString();
        if (byCurrency)
            transfer.payeeAccount = accountIn(currency, accounts, chosen, transfer.payeeAccount);
        else if (const auto named = std::ranges::find(accounts, chosen, &ContractorAccount::id);
                 named != accounts.end())
            transfer.payeeAccount = named->number;
        transfer.currency = dataModule<TdtmWaluty>().CodeOf(currency);
        transfer.amount = Currency::fromDouble(row[0].toDouble()).abs();
        transfer.payeeName1 = payee[0][2].toString();
        transfer.payeeName2 = payee[0][3].toString();
        transfer.payee = payee[0][0].toInt();
        transfer.title = row[2].toString();
        due.transfers << transfer;
    }
    return due;
}
