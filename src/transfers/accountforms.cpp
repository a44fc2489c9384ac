#include "transfers/accountforms.h"

#include "base/accounts.h"
#include "base/text.h"
#include <algorithm>

namespace {

constexpr int longestPayerAccount = 50;

/// "DD DDDD DDDD …" for 26 digits, "DD DDDDDDDD …" for the 19 of some cooperative banks.
QString grouped(const QString &digits)
{
    if (digits.size() != 26)
        return digits.left(2) + ' ' + digits.mid(2, 8) + ' ' + digits.mid(10);
    QString text = digits.left(2);
    for (int at = 2; at < 26; at += 4)
        text += ' ' + digits.mid(at, 4);
    return text;
}

/// `number` is the bank's eight digits, a sign and the rest.
AccountTexts textsOf(QString number, QChar separatorOfOlder)
{
    if (const QString digits = DigitsOnly(number); digits.size() == 24 && number.size() <= 25) // typed in one run
        number = digits.left(8) + ' ' + SplitIntoChunks(digits.mid(8), 4, " ").trimmed();
    if (number.size() < 10 || !IsAllDigits(number.left(8)) || IsDigitChar(number[8]))
        return {};
    const bool isOlder = number.size() != 28 || ClassifyBankAccount(number) != AccountLayout::Groups;
    if (isOlder)
        return {true, NrbCheckDigits(number, AccountText::Whole) + separatorOfOlder + number, number};
    number.insert(4, ' ');
    return {false, NrbCheckDigits(number, AccountText::Whole) + ' ' + number, number};
}

QString onPaper(const QString &number, const AccountTexts &texts)
{
    if (IsValidNrb(number))
        return grouped(DigitsOnly(number));
    return texts.isOlder ? texts.without : texts.withCheckDigits;
}

} // namespace

PayerAccount SplitPayerAccount(const QString &account)
{
    const auto inGroups = [&](int bank) {
        return DigitsOnly(account.mid(bank, 9)) + ' ' + account.mid(bank + 10, longestPayerAccount);
    };
    switch (ClassifyBankAccount(account)) {
    case AccountLayout::SixGroups:
        return {{}, inGroups(0)};
    case AccountLayout::PrintedNrb:
        return {account.left(2), inGroups(3)};
    case AccountLayout::CheckBankAccount:
        return {account.left(2), account.mid(3)};
    case AccountLayout::Nrb: {
        const QString digits = DigitsOnly(account);
        return {digits.left(2), digits.mid(2, longestPayerAccount)};
    }
    case AccountLayout::Groups:
    case AccountLayout::BankAndAccount:
    case AccountLayout::Unknown:
        break;
    }
    return {{}, account};
}

AccountTexts CheckPayerAccountLayout(const Row &transfer)
{
    const QString number = transfer["Nr rachunku zleceniodawcy"].asString();
    return textsOf(number, number.size() > 8 ? number[8] : QChar(' '));
}

AccountTexts CheckRecipientAccountLayout(const Row &transfer)
{
    const QString bank = transfer["Nr banku"].asString();
    const QString rest = transfer["Nr rachunku odbiorcy"].asString();
    if (const AccountTexts texts = textsOf(bank + ' ' + rest, ' '); !texts.isOlder)
        return texts;
    return textsOf(bank + '-' + rest, '-');
}

QString payerAccountOnPaper(const Row &transfer)
{
    return onPaper(transfer["ZLk"].asString() + transfer["Nr rachunku zleceniodawcy"].asString(),
                   CheckPayerAccountLayout(transfer));
}

QString payeeAccountOnPaper(const Row &transfer)
{
    if (transfer["Zus"].asBoolean() && !isToOwnZusAccount(transfer))
        return FormatAccountNumber(zusAccountNumber(transfer["Nr rachunku ZUS"].asString()));
    return onPaper(transfer["Lk"].asString() + transfer["Nr banku"].asString()
                       + transfer["Nr rachunku odbiorcy"].asString(),
                   CheckRecipientAccountLayout(transfer));
}

QString FormatAccountNumber(const QString &account)
{
    const QString digits = DigitsOnly(account);
    return IsValidNrb(digits) ? grouped(digits) : account;
}

const QList<ZusAccount> &zusAccounts()
{
    static const QList<ZusAccount> accounts{
        {"US", "Ubezpieczenie społeczne", "83101010230000261395100000"},
        {"UZ", "Ubezpieczenie zdrowotne", "78101010230000261395200000"},
        {"FP", "FP i FGŚP", "73101010230000261395300000"},
        {"FE", "FEP", "68101010230000261395400000"},
        {"51", "51", "10101023-26-139-51"},
        {"52", "52", "10101023-26-139-52"},
        {"53", "53", "10101023-26-139-53"},
    };
    return accounts;
}

QString zusAccountNumber(const QString &code)
{
    const auto found = std::ranges::find_if(zusAccounts(), [&](const ZusAccount &zus) { return zus.code == code; });
    return found == zusAccounts().end() ? QString() : QString(found->number);
}

Row asBanksTakeIt(Row transfer)
{
    if (isToOwnZusAccount(transfer))
        transfer.set({{"Rodzaj", 0}, {"Zus", false}});
    return transfer;
}
