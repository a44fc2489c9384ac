#include "transfers/banks/record.h"

#include "base/accounts.h"
#include "base/text.h"
#include "transfers/accountforms.h"
#include "transfers/banks/systems.h"
#include <algorithm>

// --- The payer

static QString nameOf(const QList<PayerData::Bank> &banks, const std::function<bool(const QString &)> &fits)
{
    const auto found = std::ranges::find_if(banks, fits, &PayerData::Bank::number);
    return found == banks.end() ? QString() : found->name;
}

QString PayerData::bankOf(const QString &number) const
{
    return number.isEmpty() ? QString() : nameOf(banks, [&](const QString &bank) { return bank == number; });
}

QString PayerData::bankThatBegins(const QString &number) const
{
    const auto begunBy = [&](const QString &text) {
        return nameOf(banks, [&](const QString &bank) { return bank.startsWith(text); });
    };
    if (number.size() < 8)
        return {};
    const QString name = begunBy(number);
    return name.isEmpty() ? begunBy(number.left(4) + ' ' + number.mid(4)) : name;
}

// --- The record

/// Nothing typed or pasted may end a line of the file.
static QString textOf(const Row &transfer, const char *column)
{
    QString text = transfer[column].asString();
    for (QChar &c : text)
        if (c < u' ')
            c = u' ';
    return text;
}

TransferExportRecord::TransferExportRecord(const Row &transfer, int ordinal, const BankSystem &bankSystem,
                                           const ExportOptions &exportOptions, const PayerData &payer)
    : Kind(transfer["Rodzaj"].asInteger()), Ordinal(ordinal), Amount(transfer["Kwota"].asCurrency().rounded()),
      DateOfTransfer(transfer["Data"].asDate()), CurrencyCode(textOf(transfer, "Waluta")), system(bankSystem),
      options(exportOptions)
{
    fillTitles(transfer);
    fillPayer(transfer, payer);
    fillPayee(transfer, payer);
    fillIdentifiers(transfer);
    splitAddress();
    m_zusPayerAddress = payer.firmName2;
    OwnTransfer = PayeeName1 == payer.firmName1 && PayeeName2 == payer.firmName2 && PayerName1 == payer.firmName1
        && PayerName2 == payer.firmName2 && PayeeBankNumber == PayerBankNumber;
}

void TransferExportRecord::fillTitles(const Row &transfer)
{
    const int width = system.titleWidth;
    const QString first = textOf(transfer, "Tytułem 1");
    const QString second = textOf(transfer, "Tytułem 2");
    TitleText1 = first;
    TitleText2 = second;
    Obligation = second.left(width);
    Title1 = first.left(width);
    if (!system.titleInThreeLines) {
        Title2 = first.mid(width, width);
        Title3 = second.left(width);
        Title4 = second.mid(width, width);
        return;
    }
    // What stands in brackets, as a number for the payee's program, begins the third line.
    const auto bracket = second.indexOf(u'[');
    Title2 = second.left(bracket < 0 ? width : std::min<int>(int(bracket), width));
    Title3 = bracket < 0 ? second.mid(width, width) : second.mid(bracket, 35);
}

void TransferExportRecord::fillPayer(const Row &transfer, const PayerData &payer)
{
    PayerCheckDigits = textOf(transfer, "ZLk");
    PayerAccountRaw = textOf(transfer, "Nr rachunku zleceniodawcy");
    PayerBankNumber = DigitsOnly(PayerAccountRaw).left(8);
    PayerBankName = payer.bankThatBegins(PayerBankNumber);
    const QString digits = DigitsOnly(PayerCheckDigits + PayerAccountRaw);
    PayerAccountTail = IsValidNrb(digits) ? digits.mid(10) : PayerAccountRaw.mid(9);

    const int width = system.nameWidth;
    PayerName1 = textOf(transfer, "Nazwa zleceniodawcy 1");
    PayerName2 = textOf(transfer, "Nazwa zleceniodawcy 2");
    PayerName1A = PayerName1.left(width);
    PayerName1B = PayerName1.mid(width, width);
    PayerName2A = PayerName2.left(width);
    PayerName2B = PayerName2.mid(width, width);

    const QString account = DigitsOnly(PayerAccountText());
    const auto own = std::ranges::find(payer.accounts, account,
                                       [](const PayerData::Account &known) { return DigitsOnly(known.number); });
    const bool isOwn = !account.isEmpty() && own != payer.accounts.end();
    OwnAccountText = isOwn ? own->number : PayerAccountText();
    PayerClientNumber = isOwn ? own->client : QString();
}

void TransferExportRecord::fillPayee(const Row &transfer, const PayerData &payer)
{
    const QString bank = textOf(transfer, "Nr banku");
    PayeeBankName = payer.bankOf(DigitsOnly(bank));
    PayeeBankDashAccount = bank + '-' + textOf(transfer, "Nr rachunku odbiorcy");
    PayeeBankNumber = bank;
    PayeeAccountTail = textOf(transfer, "Nr rachunku odbiorcy");
    PayeeCheckDigits = textOf(transfer, "Lk");
    if (transfer["Zus"].asBoolean()) {
        const AccountParts zus = SplitRecipientAccount(zusAccountNumber(textOf(transfer, "Nr rachunku ZUS")));
        PayeeCheckDigits = zus.checkDigits;
        PayeeBankNumber = zus.bank;
        PayeeAccountTail = zus.rest;
    }

    const int width = system.nameWidth;
    PayeeName1 = textOf(transfer, "Nazwa odbiorcy 1");
    PayeeName2 = textOf(transfer, "Nazwa odbiorcy 2");
    PayeeName1A = PayeeName1.left(width);
    PayeeName1B = PayeeName1.mid(width, width);
    PayeeName2A = PayeeName2.left(width);
    PayeeName2B = PayeeName2.mid(width, width);
}

void TransferExportRecord::fillIdentifiers(const Row &transfer)
{
    IdType = textOf(transfer, "Typ identyfikatora");
    SecondIdType = textOf(transfer, "Typ ident.uzupełn.");
    SecondId = textOf(transfer, "Identyfikator uzupełn.");
    PayerId = Kind != Zus && IdType != "N" ? SecondId : DigitsOnly(textOf(transfer, "NIP płatnika"));
    PaymentType = textOf(transfer, "Typ wpłaty");
    Declaration = textOf(transfer, "Deklaracja");
    DeclarationNumber = textOf(transfer, "Numer deklaracji");
    PeriodYear = QString::number(transfer["Rok"].asInteger()).rightJustified(2, u'0');
    PeriodType = textOf(transfer, "Typ okresu");
    PeriodNumber = textOf(transfer, "Nr okresu");
}

/// The line that holds the postal code loses it, together with the sign behind it.
void TransferExportRecord::splitAddress()
{
    QString name = PayeeName1, address = PayeeName2;
    for (QString *line : {&name, &address})
        if (const int place = FindPostalCodePos(*line); place > 0) {
            PayeePostalCode = line->mid(place - 1, 6);
            line->remove(place - 1, 7);
            break;
        }
    PayeeAddressName = name.left(40);
    PayeeAddress1 = address.left(32);
    PayeeAddress2 = address.mid(32, 21);
}

// --- Accounts

namespace {

/// `whole` are the check digits, the bank and the rest in one text; `older` is the account in its older form.
QString accountText(const QString &whole, const QString &checkDigits, const QString &older, const QString &plain)
{
    if (IsValidNrb(whole))
        return DigitsOnly(whole);
    if (checkDigits.isEmpty())
        return plain;
    return older.contains(u'-') ? checkDigits + '-' + older : DigitsOnly(whole);
}

QString withBank(const QString &bank, const QString &account, bool repeated)
{
    return repeated && IsValidNrb(account) ? bank + '-' + account : account;
}

QString streetIn(const QString &address)
{
    const int place = FindPostalCodePos(address);
    return place > 0 ? address.left(place - 1).trimmed() : QString();
}

QString cityIn(const QString &address)
{
    const int place = FindPostalCodePos(address);
    return place > 0 ? address.mid(place - 1).trimmed() : QString();
}

} // namespace

QString TransferExportRecord::PayerAccountText() const
{
    return accountText(PayerCheckDigits + PayerAccountRaw, PayerCheckDigits, PayerAccountRaw, PayerAccountRaw);
}

QString TransferExportRecord::PayeeAccountText() const
{
    return accountText(PayeeCheckDigits + PayeeBankNumber + PayeeAccountTail, PayeeCheckDigits,
                       PayeeBankNumber + '-' + PayeeAccountTail, PayeeBankNumber + '-' + PayeeAccountTail);
}

QString TransferExportRecord::PayerAccountWithBank() const
{
    return withBank(PayerBankNumber, PayerAccountText(), options.on(Option::PayerBankRepeated));
}

QString TransferExportRecord::PayeeAccountWithBank() const
{
    return withBank(PayeeBankNumber, PayeeAccountText(), options.on(Option::PayeeBankRepeated));
}

QString TransferExportRecord::PayerIban() const
{
    if (PayerCheckDigits.isEmpty())
        return "PL00" + PayerAccountRaw;
    QString number = PayerAccountRaw;
    number.remove(u' ');
    return "PL" + PayerCheckDigits + (number.size() == 24 && IsAllDigits(number) ? number : PayerAccountRaw);
}

QString TransferExportRecord::PayeeIban() const
{
    return "PL" + PayeeAccountText();
}

// --- Addresses

QString TransferExportRecord::PayeeStreet() const
{
    return streetIn(PayeeName2);
}

QString TransferExportRecord::PayeeCity() const
{
    return cityIn(PayeeName2);
}

QString TransferExportRecord::PayerStreet() const
{
    return streetIn(Kind == Zus ? m_zusPayerAddress : PayerName2);
}

QString TransferExportRecord::PayerCity() const
{
    return cityIn(Kind == Zus ? m_zusPayerAddress : PayerName2);
}

// --- Title lines

QStringList TransferExportRecord::titleLines(const QString &inPeriod, const QString &inZus) const
{
    switch (Kind) {
    case Tax:
        return {PayerId, IdType, PeriodYear + inPeriod + PeriodType + inPeriod + PeriodNumber, symbolAndObligation()};
    case Zus:
        return {PayerId, SecondIdType + inZus + SecondId, PaymentType + inZus + Declaration + inZus + DeclarationNumber,
                Obligation};
    default:
        return {Title1, Title2, Title3, Title4};
    }
}

QString TransferExportRecord::taxLine() const
{
    return PayerId + ' ' + IdType + ' ' + period();
}

QString TransferExportRecord::zusLine() const
{
    return PayerId + '/' + SecondIdType + SecondId + '/' + PaymentType + Declaration + DeclarationNumber + '/'
        + Obligation.trimmed();
}

// --- Values as texts

QString TransferExportRecord::amount(QChar point) const
{
    return Amount.toString().replace(u'.', point);
}

QString TransferExportRecord::grosze() const
{
    return QString::number(Amount.raw() / 100);
}

QString TransferExportRecord::FilterText(const QString &text) const
{
    QString filtered = text;
    if (system.foreignLettersAreX) {
        if (text.startsWith(u':') || text.startsWith(u'-'))
            filtered.prepend(u' ');
        static const QString polish = "ĄĆĘŁŃÓŚŹŻąćęłńóśźż";
        for (QChar &c : filtered)
            if (c.unicode() >= 0x80 && !polish.contains(c))
                c = u'X';
    }
    for (const SignReplacement &replacement : system.replacements)
        for (const char sign : QByteArrayView(replacement.signs))
            filtered.replace(QLatin1Char(sign), QString(replacement.by));
    return filtered;
}

QStringList TransferExportRecord::FilterText(QStringList texts) const
{
    for (QString &text : texts)
        text = FilterText(text);
    return texts;
}
