/*
 * Turns one transfer row into the texts from which a bank's line writer builds its output. The
 * constructor cuts names and titles to the system's widths and passes them through held(), which
 * replaces what the format or its code page can't carry. The const methods then join the stored
 * fields into account numbers, streets, cities and title lines, choosing by the kind of transfer
 * or the form of the account. PayerData lends the names of banks and the payer's client number.
 * The fill methods share the record's fields, so OwnTransfer can be worked out only after both
 * parties are filled.
 */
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
    // An empty number would equal that of a bank whose own number was left empty, and so bring up
    // its name.
    return number.isEmpty() ? QString() : nameOf(banks, [&](const QString &bank) { return bank == number; });
}

QString PayerData::bankThatBegins(const QString &number) const
{
    const auto begunBy = [&](const QString &text) {
        return nameOf(banks, [&](const QString &bank) { return bank.startsWith(text); });
    };
    // Fewer digits could begin the numbers of several banks, and the first of them would lend its
    // name.
    if (number.size() < 8)
        return {};
    const QString name = begunBy(number);
    // The list may hold the number in one piece or in two groups: "10101023" is tried first, then
    // "1010 1023".
    return name.isEmpty() ? begunBy(number.left(4) + ' ' + number.mid(4)) : name;
}

// --- The record

QString TransferExportRecord::held(QString text) const
{
    // Where the system asks for it, a letter outside both ASCII and this list becomes one X for
    // each UTF-16 unit, so the text keeps its length: "Müller" gives "MXller".
    static const QString polish = "ĄĆĘŁŃÓŚŹŻąćęłńóśźż";
    for (QChar &c : text)
        if (c < u' ')
            c = u' '; // it would end a line
        else if (system.foreignLettersAreX && c.unicode() >= 0x80 && !polish.contains(c))
            c = u'X';
    // Other signs become separators only in the file: "；" a semicolon.
    text = decode(encode(text, m_page), m_page);
    // Each sign of an entry is replaced by itself, and an empty `by` deletes it, which shortens
    // the text. The entries run in order, so a later one also sees what an earlier one has put in.
    for (const SignReplacement &replacement : system.replacements)
        for (const char sign : QByteArrayView(replacement.signs))
            text.replace(QLatin1Char(sign), QString(replacement.by));
    return text;
}

QString TransferExportRecord::textOf(const Row &transfer, const char *column) const
{
    return held(transfer[column].asString());
}

// The record refers to the system and the options without copying them, so both must outlive it.
TransferExportRecord::TransferExportRecord(const Row &transfer, int ordinal, const BankSystem &bankSystem,
                                           const ExportOptions &exportOptions, const PayerData &payer)
    : Kind(transfer["Rodzaj"].asInteger()), Ordinal(ordinal), Amount(transfer["Kwota"].asCurrency().rounded()),
      DateOfTransfer(transfer["Data"].asDate()), system(bankSystem), options(exportOptions),
      m_page(codePageOf(bankSystem, exportOptions))
{
    CurrencyCode = textOf(transfer, "Waluta");
    fillTitles(transfer);
    fillPayer(transfer, payer);
    fillPayee(transfer, payer);
    fillIdentifiers(transfer);
    splitAddress(transfer["Nazwa odbiorcy 1"].asString(), transfer["Nazwa odbiorcy 2"].asString());
    const QString firmName1 = held(payer.firmName1);
    m_zusPayerAddress = held(payer.firmName2);
    // Both sides of each comparison of names have gone through held(), so a sign that the format
    // replaces doesn't make equal names differ.
    OwnTransfer = PayeeName1 == firmName1 && PayeeName2 == m_zusPayerAddress && PayerName1 == firmName1
        && PayerName2 == m_zusPayerAddress && PayeeBankNumber == PayerBankNumber;
}

void TransferExportRecord::fillTitles(const Row &transfer)
{
    const int width = system.titleWidth;
    const QString first = transfer["Tytułem 1"].asString();
    const QString second = transfer["Tytułem 2"].asString();
    TitleText1 = held(first);
    TitleText2 = held(second);
    // Cutting comes before held(), so a deleted sign shortens its own line and doesn't pull
    // letters over from the next.
    Obligation = held(second.left(width));
    Title1 = held(first.left(width));
    if (!system.titleInThreeLines) {
        Title2 = held(first.mid(width, width));
        Title3 = held(second.left(width));
        Title4 = held(second.mid(width, width));
        return;
    }
    // What stands in brackets, as a number for the payee's program, begins the third line.
    const auto bracket = second.indexOf(u'[');
    // With a width of 32, "Faktura 12 [345]" has its bracket at 11, so Title2 is "Faktura 12 " and
    // Title3 "[345]". A bracket beyond the width doesn't lengthen Title2. Title4 stays empty in
    // this layout.
    Title2 = held(second.left(bracket < 0 ? width : std::min<int>(int(bracket), width)));
    Title3 = held(bracket < 0 ? second.mid(width, width) : second.mid(bracket, 35));
}

void TransferExportRecord::fillName(const QString &typed, QString &whole, QString &first, QString &second) const
{
    whole = held(typed);
    first = held(typed.left(system.nameWidth));
    second = held(typed.mid(system.nameWidth, system.nameWidth));
}

void TransferExportRecord::fillPayer(const Row &transfer, const PayerData &payer)
{
    PayerCheckDigits = textOf(transfer, "ZLk");
    PayerAccountRaw = textOf(transfer, "Nr rachunku zleceniodawcy");
    PayerBankNumber = DigitsOnly(PayerAccountRaw).left(8);
    PayerBankName = held(payer.bankThatBegins(PayerBankNumber));
    const QString digits = DigitsOnly(PayerCheckDigits + PayerAccountRaw);
    // A valid number has 26 digits: two check digits and eight of the bank are skipped, which
    // leaves 16. Otherwise the typed text is taken from behind the bank's eight digits and one
    // separator: "10101023-123-4" leaves "123-4".
    PayerAccountTail = IsValidNrb(digits) ? digits.mid(10) : PayerAccountRaw.mid(9);

    fillName(transfer["Nazwa zleceniodawcy 1"].asString(), PayerName1, PayerName1A, PayerName1B);
    fillName(transfer["Nazwa zleceniodawcy 2"].asString(), PayerName2, PayerName2A, PayerName2B);

    // PayerAccountText() reads the check digits and the raw account, so both must be filled by
    // now. Comparing digits alone lets spaces and dashes differ.
    const QString account = DigitsOnly(PayerAccountText());
    const auto own = std::ranges::find(payer.accounts, account,
                                       [](const PayerData::Account &known) { return DigitsOnly(known.number); });
    // The first test keeps an empty account from matching a known one that has no digits.
    const bool isOwn = !account.isEmpty() && own != payer.accounts.end();
    OwnAccountText = isOwn ? held(own->number) : PayerAccountText();
    PayerClientNumber = isOwn ? held(own->client) : QString();
}

void TransferExportRecord::fillPayee(const Row &transfer, const PayerData &payer)
{
    const QString bank = textOf(transfer, "Nr banku");
    PayeeBankName = held(payer.bankOf(DigitsOnly(bank)));
    PayeeBankDashAccount = bank + '-' + textOf(transfer, "Nr rachunku odbiorcy");
    PayeeBankNumber = bank;
    PayeeAccountTail = textOf(transfer, "Nr rachunku odbiorcy");
    PayeeCheckDigits = textOf(transfer, "Lk");
    // For ZUS the three parts come from one account column and overwrite those just read.
    // PayeeBankName and PayeeBankDashAccount keep what the other columns gave.
    if (transfer["Zus"].asBoolean()) {
        const AccountParts zus = SplitRecipientAccount(zusAccountNumber(textOf(transfer, "Nr rachunku ZUS")));
        PayeeCheckDigits = zus.checkDigits;
        PayeeBankNumber = zus.bank;
        PayeeAccountTail = zus.rest;
    }

    fillName(transfer["Nazwa odbiorcy 1"].asString(), PayeeName1, PayeeName1A, PayeeName1B);
    fillName(transfer["Nazwa odbiorcy 2"].asString(), PayeeName2, PayeeName2A, PayeeName2B);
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
void TransferExportRecord::splitAddress(QString name, QString address)
{
    // The name is searched before the address, and only the first line with a code is changed.
    // Positions count from 1: in "ul. Długa 5, 00-950 Warszawa" the place is 14, so "00-950" is
    // taken and "ul. Długa 5, Warszawa" remains.
    for (QString *line : {&name, &address})
        if (const int place = FindPostalCodePos(*line); place > 0) {
            PayeePostalCode = held(line->mid(place - 1, 6));
            line->remove(place - 1, 7);
            break;
        }
    PayeeAddressName = held(name.left(40));
    PayeeAddress1 = held(address.left(32));
    PayeeAddress2 = held(address.mid(32, 21));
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
    // An account that isn't a valid NRB keeps its dashes and gets the check digits in front: "12"
    // and "10101023-123-4" give "12-10101023-123-4".
    return older.contains(u'-') ? checkDigits + '-' + older : DigitsOnly(whole);
}

QString withBank(const QString &bank, const QString &account, bool repeated)
{
    return repeated && IsValidNrb(account) ? bank + '-' + account : account;
}

QString streetIn(const QString &address)
{
    const int place = FindPostalCodePos(address);
    // "ul. Długa 5 00-950 Warszawa" gives the street "ul. Długa 5", while cityIn() gives "00-950
    // Warszawa". Without a postal code both are empty.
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
    // Spaces are dropped only if exactly 24 digits remain, which with the check digits make 26.
    // Any other account follows as typed.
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
    // The parts of the second and third group run together: "R" and "012345675", then "S",
    // "032012" and "01", give "R012345675/S03201201". The last slash stays even when there is no
    // obligation.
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
    // Dividing by 100 takes raw() as ten-thousandths of a złoty: 12.34 is then 123400 and gives
    // "1234".
    return QString::number(Amount.raw() / 100);
}
