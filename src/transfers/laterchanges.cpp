#include "transfers/laterchanges.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/text.h"
#include "contractors/dtmplatnosc.h"
#include "core/firstlines.h"
#include "core/messages.h"
#include "core/typedrows.h"
#include "data/currencies.h"
#include "data/dm.h"
#include "transfers/accountforms.h"
#include "transfers/declarationtransfers.h"
#include "transfers/payeeaccounts.h"
#include "transfers/przdm.h"
#include "transfers/transferrules.h"
#include <QRegularExpression>

namespace {

// --- Documents

/// What became of an instalment that nothing is to be paid of any more.
QString endOfInstalment(const Row &transfer, int payment)
{
    const auto row = rowOf<QDate, Currency, int, int, int, int>(
        R"(SELECT "Data","PaidWaluta","@IWalutaToPay","@IForma","@IKP","@IKomp" FROM firm."PLATNOSC" WHERE "@I"=?1)",
        {payment});
    if (!row)
        return "dokument usunięto";
    const auto &[date, paid, currency, form, cashItem, compensation] = *row;
    if (paid.isZero())
        return "nie ma już nic do zapłaty";
    const bool isByThisTransfer = form == dataModule<TdtmPlatnosc>().TransferFormId() && cashItem == 0
        && compensation == 0 && paid.abs() == transfer["Kwota"].asCurrency();
    return isByThisTransfer ? QString()
                            : "zapłacono już " + formatAmount(paid) + ' ' + dataModule<TdtmWaluty>().CodeOf(currency)
            + ", " + formatDate(date);
}

/// What the document of the transfer asks for now, when that is another amount than then and than the transfer has.
/// `sent`: what the bank got by others.
QString amountNow(const Row &transfer, Currency amount, const QString &currency, Currency sent = 0)
{
    const Currency left = amount - sent;
    const bool isSame = currency == transfer["Waluta"].asString()
        && (amount == transfer["@ToPay"].asCurrency() || left == transfer["Kwota"].asCurrency());
    if (isSame)
        return {};
    return left.sign() > 0 ? "do zapłaty jest teraz " + formatAmount(left) + ' ' + currency
                           : QString("nie ma już nic do zapłaty");
}

/// Of the same document, which was deleted and typed again, when no other transfer pays it; else the one that is gone.
int typedAgain(const Row &transfer, int payment)
{
    static const QRegularExpression day(R"( z \d\d-\d\d-\d{4}$)"); // beside the number of a farmer's invoice
    const QString title = transfer["Tytułem 1"].asString();
    const QVariant found = hasRows(R"(firm."PLATNOSC" WHERE "@I"=?1)", {payment})
        ? QVariant()
        : database().value(
            R"(SELECT p."@I" FROM firm."PLATNOSC" p JOIN firm."KSIEGA" k ON k."@I"=p."@IDoc"
               WHERE k."@IKontrah"=?1 AND k."Nr dowodu" IN (?2,?4) AND p."Rodzaj"=1 AND coalesce(p."Paid",0)=0
                 AND NOT EXISTS (SELECT 1 FROM firm."NPRZELEW" t WHERE t."@IPlatnosc"=p."@I")
               ORDER BY CASE WHEN abs(p."ToPayWaluta")=?3 THEN 0 ELSE 1 END,p."@I" LIMIT 1)",
            {transfer["@IOdbiorca"].value(), title, transfer["@ToPay"].value(), QString(title).remove(day)});
    return found.isNull() ? payment : found.toInt();
}

QString changeOfInstalment(const Row &transfer, int kept)
{
    const int payment = typedAgain(transfer, kept);
    const DuePayments due = duePayments({payment});
    if (due.transfers.isEmpty())
        return due.leftOut.isEmpty() ? endOfInstalment(transfer, payment) : "dokument nie ma już kontrahenta";
    const TPrzelZwyklyRec &now = due.transfers.first();
    if (now.payee != transfer["@IOdbiorca"].asInteger())
        return "kontrahentem jest teraz " + now.payeeName1;
    const auto sent = rowOf<Currency>(R"(SELECT sum("Kwota") FROM firm."NPRZELEW"
                                         WHERE "@IPlatnosc"=?1 AND "Waluta"=?2 AND "Wyeksportowany"=1 AND "@I"<>?3)",
                                      {payment, now.currency, transfer["@I"].value()});
    return amountNow(transfer, now.amount, now.currency, sent ? std::get<0>(*sent) : Currency());
}

/// The tax office to which its payer belongs by now; 0 for none, and since it doesn't matter any more.
int officeNow(const Row &transfer, const Row &declaration)
{
    if (transfer["Data"].asDate() >= ownTaxAccounts)
        return 0;
    const QVariant owner = declaration["@IOwner"].value();
    return (owner.isNull() ? DM().CurrentFirmValue("@IUrzad")
                           : database().value(R"(SELECT "@IUrządSkarbowy" FROM bin."OWNERS" WHERE "@I"=?1)", {owner}))
        .toInt();
}

/// The number by which the tax office knows its payer, when it is another one by now.
QString newPayerNumber(const Row &transfer, const Row &declaration)
{
    const QVariant owner = declaration["@IOwner"].value();
    const QString now =
        DigitsOnly((owner.isNull() ? DM().CurrentFirmValue("NIP")
                                   : database().value(R"(SELECT "NIP" FROM bin."OWNERS" WHERE "@I"=?1)", {owner}))
                       .toString());
    const bool isNip = transfer["Typ identyfikatora"].asString() == "N";
    return isNip && now != DigitsOnly(transfer["NIP płatnika"].asString()) ? now : QString();
}

QString changeOfDeclaration(const Row &transfer, const char *table, int declaration)
{
    const QList<Row> rows = StoredRows(table, R"("@I"=?1)", {declaration});
    if (rows.isEmpty())
        return "deklarację usunięto";
    const Row &now = rows.first();
    const int paid = transfer["@IOdbiorca"].asInteger();
    if (const int office = officeNow(transfer, now); office != 0 && paid != 0 && office != paid)
        return "właściwy jest teraz "
            + database().value(R"(SELECT "Nazwa 1" FROM bin."URZSKARB" WHERE "@I"=?1)", {office}).toString();
    if (const QString number = newPayerNumber(transfer, now); !number.isEmpty())
        return "płatnik ma teraz NIP " + number;
    const bool isVat = QString(table).startsWith("VAT");
    return amountNow(transfer, isVat ? vatTransfer(now, VatForm::Vat7).amount : now["T_do_zaplaty"].asCurrency(),
                     "PLN");
}

/// "" when its document asks for what it did, or when it has none.
QString changeOfDocument(const Row &transfer)
{
    if (const int payment = transfer["@IPlatnosc"].asInteger(); payment != 0)
        return changeOfInstalment(transfer, payment);
    for (const auto &[link, table] :
         {std::pair{"@IVat7", "VAT7"}, {"@IVat12", "VAT12"}, {"@IPit5", "PIT5"}, {"@IPit28", "PIT28"}})
        if (const int declaration = transfer[link].asInteger(); declaration != 0)
            return changeOfDeclaration(transfer, table, declaration);
    return {};
}

/// Takes out those that the user holds back, and tells them.
QStringList askAboutDocuments(QList<Row> &transfers, const GoesAway &goes)
{
    QSet<int> changed;
    QStringList texts;
    for (const Row &transfer : transfers)
        if (const QString change = goes(transfer) ? changeOfDocument(transfer) : QString(); !change.isEmpty()) {
            texts << describedTransfer(transfer) + " - " + change;
            changed << transfer["@I"].asInteger();
        }
    if (texts.isEmpty()
        || confirmed("Od sporządzenia tych przelewów zmieniły się ich dokumenty:\r\n\r\n" + firstLines(texts)
                     + "\r\n\r\nZapłacić mimo to tak, jak jest na przelewach?"))
        return {};
    transfers.removeIf([&](const Row &transfer) { return changed.contains(transfer["@I"].asInteger()); });
    return texts;
}

/// The payee finds his invoice by its number, and the VAT of a farmer's is deducted only when the transfer names it.
void renewTitles(QList<Row> &transfers, const GoesAway &goes)
{
    bool isRenewed = false;
    for (Row &transfer : transfers) {
        const QString title = transfer["Tytułem 1"].asString();
        if (title.isEmpty() || title != transfer["@Title"].asString() || !goes(transfer))
            continue;
        const DuePayments due = duePayments({transfer["@IPlatnosc"].asInteger()});
        const QString now = due.transfers.isEmpty() ? QString() : due.transfers.first().title.left(transferNameLength);
        if (now.isEmpty() || now == title)
            continue;
        const ColumnValues values{{"Tytułem 1", now}, {"@Title", now}};
        UpdateRow("NPRZELEW", transfer["@I"].asInteger(), values);
        for (const auto &[column, value] : values)
            transfer.set(column, value);
        isRenewed = true;
    }
    if (isRenewed)
        dataModule<TPrzDM>().NPrzelewT.ShowWritten();
}

// --- Accounts

struct NewAccount {
    Row *transfer;
    QString text; ///< which transfer, and both accounts
    ColumnValues taken, refused; ///< what the transfer keeps of either answer
};

/// Of one account, which may lack its check digits.
bool isSameNumber(const QString &one, const QString &other)
{
    const QString digits = DigitsOnly(one), others = DigitsOnly(other);
    return digits.endsWith(others) || others.endsWith(digits);
}

QString bothAccounts(const Row &transfer, const QString &kept, const QString &now)
{
    return describedTransfer(transfer) + "\r\n    na przelewie:  " + kept
        + "\r\n    w kartotece:  " + FormatAccountNumber(now);
}

std::optional<NewAccount> newAccountOfPayee(Row &transfer)
{
    const QString now = accountOfPayee(transfer), known = transfer["@KontoOdbiorcy"].asString();
    const QString kept =
        transfer["Lk"].asString() + transfer["Nr banku"].asString() + transfer["Nr rachunku odbiorcy"].asString();
    if (now.isEmpty() || DigitsOnly(now) == known || isSameNumber(now, kept))
        return {};
    return NewAccount{&transfer,
                      bothAccounts(transfer, payeeAccountOnPaper(transfer), now),
                      accountFromPayee(now),
                      {{"@KontoOdbiorcy", DigitsOnly(now)}}};
}

/// The firm's own account has another number on its card.
std::optional<NewAccount> newAccountOfPayer(Row &transfer)
{
    const int account = transfer["@IBankAccZlec"].asInteger();
    const QString now = database().value(R"(SELECT "Konto" FROM bin."BANKACC" WHERE "@I"=?1)", {account}).toString();
    if (now.isEmpty()
        || isSameNumber(now, transfer["ZLk"].asString() + transfer["Nr rachunku zleceniodawcy"].asString()))
        return {};
    return NewAccount{&transfer,
                      bothAccounts(transfer, payerAccountOnPaper(transfer), now),
                      payerAccountValues(now),
                      {{"@IBankAccZlec", TPrzDM::ownAccountOf(transfer)}}};
}

void askAbout(const QList<NewAccount> &accounts, const QString &reason, Answer byDefault)
{
    if (accounts.isEmpty())
        return;
    QStringList texts;
    for (const NewAccount &account : accounts)
        texts << account.text;
    const Answer answer =
        ConfirmMsg(reason + "\r\n\r\n" + firstLines(texts, 8) + "\r\n\r\nWpisać do przelewów nowe rachunki?",
                   Buttons::YesNoCancel, byDefault);
    if (answer != Answer::Yes && answer != Answer::No)
        throw AbortError();
    Transaction together(database(), database().firmFolder());
    for (const NewAccount &account : accounts) {
        const ColumnValues &values = answer == Answer::Yes ? account.taken : account.refused;
        UpdateRow("NPRZELEW", (*account.transfer)["@I"].asInteger(), values);
        for (const auto &[column, value] : values)
            account.transfer->set(column, value);
    }
    together.commit();
    dataModule<TPrzDM>().NPrzelewT.ShowWritten();
}

void askAboutAccounts(QList<Row> &transfers, const GoesAway &goes)
{
    QList<NewAccount> ofPayees, besideTyped, ofPayers;
    for (Row &transfer : transfers) {
        if (!goes(transfer))
            continue;
        if (const auto account = newAccountOfPayee(transfer)) {
            const QString known = transfer["@KontoOdbiorcy"].asString();
            const bool isTyped = known.isEmpty() || !isSameNumber(known, payeeAccountOnPaper(transfer));
            (isTyped ? besideTyped : ofPayees) << *account;
        }
        if (const auto account = newAccountOfPayer(transfer))
            ofPayers << *account;
    }
    askAbout(ofPayees, "Odbiorcy tych przelewów mają teraz inne rachunki:", Answer::Yes);
    askAbout(besideTyped, "Na tych przelewach są inne rachunki niż w kartotece odbiorców:", Answer::Cancel);
    askAbout(ofPayers, "Rachunki, z których firma płaci te przelewy, mają teraz inne numery:", Answer::Yes);
}

} // namespace

QStringList askAboutLaterChanges(QList<Row> &transfers, const GoesAway &goes)
{
    const QStringList heldBack = askAboutDocuments(transfers, goes);
    renewTitles(transfers, goes);
    askAboutAccounts(transfers, goes);
    return heldBack;
}
