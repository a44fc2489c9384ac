#include "transfers/createtransfers.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/text.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "transfers/accountforms.h"
#include "transfers/payeeaccounts.h"
#include "transfers/przdm.h"

namespace {

struct EarlierTransfer {
    int id;
    QDate date;
    Currency amount;
    bool exported; ///< to the bank
};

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
    QList<EarlierTransfer> earlier(const QString &condition, const QVariantList &values) const
    {
        QList<EarlierTransfer> found;
        for (const auto &[id, date, amount, exported] : rowsOf<int, QDate, Currency, bool>(
                 R"(SELECT "@I","Data","Kwota","Wyeksportowany" FROM )" + database().schema(m_folder)
                     + R"(."NPRZELEW" WHERE )" + condition + R"( ORDER BY "@I")",
                 values))
            found << EarlierTransfer{id, date, amount, exported};
        return found;
    }

    /// Takes the old ones away and adds the new ones, all or nothing.
    int replace(const QList<EarlierTransfer> &old, const QList<ColumnValues> &transfers)
    {
        Transaction transaction(database(), m_folder);
        for (const EarlierTransfer &one : old)
            database().exec("DELETE FROM " + database().schema(m_folder) + R"(."NPRZELEW" WHERE "@I"=?1)", {one.id});
        for (const ColumnValues &values : transfers) {
            m_table.append();
            for (const auto &[column, value] : values)
                m_table[column].setValue(value);
            m_table.post();
        }
        transaction.commit();
        if (m_isCurrent)
            dataModule<TPrzDM>().NPrzelewT.ShowWritten();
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

struct TaxOffice {
    int id = 0;
    QString name1, name2, vatAccount, pitAccount;
};

TaxOffice taxOffice(int office)
{
    for (const auto &[id, name1, name2, vat, pit] : rowsOf<int, QString, QString, QString, QString>(
             R"(SELECT "@I","Nazwa 1","Nazwa 2","VAT","PIT" FROM bin."URZSKARB" WHERE "@I"=?1)", {office}))
        return {id, name1, name2, vat, pit};
    return {};
}

/// The office's account for that tax, or the payer's own one.
QString accountFor(const TPrzelPitRec &tax, TaxOfPayer kind, const TaxOffice &office)
{
    if (tax.from.date >= ownTaxAccounts)
        if (const QString own = ownTaxAccount(tax.nip); !own.isEmpty())
            return own;
    return kind == TaxOfPayer::Vat ? office.vatAccount : office.pitAccount;
}

/// No bank takes such a transfer, and in the list it looks like the others.
void tellOfMissingAccount(const QString &account, const QString &transfer, const QString &way)
{
    if (account.isEmpty())
        WarningMsg("Przelew " + transfer + " nie ma numeru rachunku odbiorcy. " + way);
}

} // namespace

int CreateTaxTransfer(const TPrzelPitRec &tax, TaxOfPayer kind, int firm)
{
    Orders orders(firm);
    const QString nip = DigitsOnly(tax.nip);
    // Quarters of VAT-7D were "D" once, which is a period of ten days.
    const auto old = orders.earlier(R"("Rodzaj"=1 AND "NIP płatnika"=?1 AND "Rok"=?2 AND "Nr okresu"=?3
                                       AND "Tytułem 1"=?4 AND ("Typ okresu"=?5 OR ("Typ okresu"='D' AND ?5='K')))",
                                    {nip, tax.year % 100, tax.period, tax.symbol, tax.periodType});
    if (!old.isEmpty()
        && ConfirmMsg("Przelew o symbolu " + tax.symbol + " za okres " + QString::number(tax.year) + tax.periodType
                      + tax.period + " został już sporządzony w dniu " + formatDate(old[0].date) + " na kwotę "
                      + formatAmount(old[0].amount) + ".\rUsunąć go i utworzyć nowy przelew?")
            != Answer::Yes)
        throw AbortError();
    QList<ColumnValues> transfers;
    if (tax.amount.sign() > 0) {
        const TaxOffice office = taxOffice(tax.taxOffice);
        ColumnValues values = commonValues(tax.from, TransferKind::Tax);
        if (office.id != 0)
            values << ColumnValues{
                {"@IOdbiorca", office.id}, {"Nazwa odbiorcy 1", office.name1}, {"Nazwa odbiorcy 2", office.name2}};
        const QString account = accountFor(tax, kind, office);
        tellOfMissingAccount(account, "o symbolu " + tax.symbol,
                             "Wpisz go w oknie przelewów, a dla następnych w oknie urzędów skarbowych.");
        values << accountFromPayee(account);
        if (tax.declaration.id != 0)
            values << ColumnValues{{tax.declaration.column, tax.declaration.id},
                                   {"@ToPay", QVariant::fromValue(tax.amount)}};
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
    auto old = orders.earlier(R"("Zus"=1 AND "NIP płatnika"=?1 AND "Deklaracja"=?2
                                       AND "Numer deklaracji"=?3 AND "Nazwa zleceniodawcy 1"=?4)",
                              {nip, period, zus.declarationNumber, name});
    const bool mayBePaid =
        std::ranges::any_of(old, [&](const EarlierTransfer &one) { return one.exported || one.date < zus.from.date; });
    if (!old.isEmpty()
        && ConfirmMsg("Przelewy do ZUS za okres " + period + " zostały już sporządzone w dniu "
                      + formatDate(old[0].date) + ".\rUsunąć je i utworzyć nowe przelewy?")
            != Answer::Yes) {
        if (!mayBePaid || !confirmed("Dodać nowe przelewy, a sporządzone wcześniej zostawić?"))
            throw AbortError();
        old.clear();
    }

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
        if (ownAccount) {
            const QString own = ownZusAccount(nip);
            tellOfMissingAccount(own, "do ZUS", "Wpisz go w oknie przelewów: następne dostaną go same.");
            values << accountFromPayee(own);
        }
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
    values << accountFromPayee(payment.payeeAccount);
    values << ColumnValues{{"Waluta", payment.currency},
                           {"Kwota", QVariant::fromValue(payment.amount)},
                           {"Nazwa zleceniodawcy 1", payer.name1.left(transferNameLength)},
                           {"Nazwa zleceniodawcy 2", payer.name2.left(transferNameLength)},
                           {"Nazwa odbiorcy 1", payment.payeeName1.left(transferNameLength)},
                           {"Nazwa odbiorcy 2", payment.payeeName2.left(transferNameLength)},
                           {"@IOdbiorca", payment.payee > 0 ? QVariant(payment.payee) : QVariant()},
                           {"@IPlatnosc", payment.id > 0 ? QVariant(payment.id) : QVariant()},
                           {"@ToPay", QVariant::fromValue(payment.amount)},
                           {"Tytułem 1", payment.title.left(transferNameLength)}};
    Orders(session().firm().number).replace({}, {values});
}

QDate preparedOn(const TPrzelZwyklyRec &payment)
{
    for (const auto &[date, amount, instalment] : rowsOf<QDate, Currency, int>(
             R"(SELECT "Data","Kwota","@IPlatnosc" FROM firm."NPRZELEW" WHERE "Rodzaj"=0 AND "@Kontrahent"=1
                AND "@IOdbiorca"=?1 AND ("@IPlatnosc"=?2 OR ("@IPlatnosc" IS NULL AND "Tytułem 1"=?3 AND "Waluta"=?4))
                ORDER BY "@I" DESC)",
             {payment.payee, payment.id, payment.title.left(transferNameLength), payment.currency}))
        if (instalment != 0 || amount == payment.amount) // its document may ask for another amount now
            return date;
    return {};
}

// --- Payments of the ledger

DuePayments duePayments(const QList<int> &payments)
{
    DuePayments due;
    const QString contractors = sqlNameOf("KONTRAH");
    for (const int id : payments) {
        const auto payment = rowOf<Currency, int, QString, int, int>(
            R"(SELECT p."ToPayWaluta", p."@IWalutaToPay", coalesce(k."Nr dowodu", p."Nr_faktury"), k."@IKontoBankowe",
                      coalesce(k."@IKontrah", p."@IKontrah")
               FROM firm."PLATNOSC" p LEFT JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc"
               WHERE p."@I"=?1 AND p."Rodzaj"=1 AND coalesce(p."Paid",0)=0 AND coalesce(p."@IKP",0)=0
                     AND coalesce(p."@IKomp",0)=0)",
            {id});
        if (!payment)
            continue;
        const auto &[toPay, inCurrency, document, chosen, contractor] = *payment;
        const auto payee = rowOf<QString, QString>(
            R"(SELECT "Nazwa 1","Nazwa 2" FROM )" + contractors + R"( WHERE "@I"=?1)", {contractor});
        if (!payee) {
            due.leftOut << document;
            continue;
        }
        const int currency = inCurrency == 0 ? DM().ZlotyId() : inCurrency;
        TPrzelZwyklyRec transfer;
        transfer.id = id;
        transfer.payee = contractor;
        std::tie(transfer.payeeName1, transfer.payeeName2) = *payee;
        transfer.payeeAccount = contractorsAccount(contractor, currency, chosen);
        transfer.currency = dataModule<TdtmWaluty>().CodeOf(currency);
        transfer.amount = toPay.abs();
        transfer.title = document;
        due.transfers << transfer;
    }
    return due;
}
