#include "base/accountparts.h"

#include "base/text.h"

constexpr int RecipientAccountLength = 42;
constexpr int PayerAccountLength = 50;

QString bankNumberOf(const QString &account)
{
    return DigitsOnly(account).mid(IsValidNrb(account) ? 2 : 0, 8);
}

static AccountParts split(const QString &account, int longestRest)
{
    switch (ClassifyBankAccount(account)) {
    case AccountLayout::SixGroups:
        return {{}, DigitsOnly(account.left(9)), account.mid(10, longestRest)};
    case AccountLayout::PrintedNrb:
        return {account.left(2), DigitsOnly(account.mid(3, 9)), account.mid(13, longestRest)};
    case AccountLayout::CheckBankAccount:
        return {account.left(2), account.mid(3, 8), account.mid(12, longestRest)};
    case AccountLayout::Nrb: {
        const QString digits = DigitsOnly(account);
        return {digits.left(2), digits.mid(2, 8), digits.mid(10)};
    }
    case AccountLayout::Groups:
        if (account.size() == 19)
            return {{}, {}, account};
        break;
    case AccountLayout::BankAndAccount:
    case AccountLayout::Unknown:
        break;
    }
    return {{}, account.left(8), account.mid(9, longestRest)};
}

AccountParts SplitRecipientAccount(const QString &account)
{
    return split(account, RecipientAccountLength);
}

AccountParts SplitPayerAccount(const QString &account)
{
    constexpr int withBank = PayerAccountLength + 9;
    const AccountParts parts = split(account, PayerAccountLength);
    switch (ClassifyBankAccount(account)) {
    case AccountLayout::SixGroups:
    case AccountLayout::PrintedNrb:
        return {parts.checkDigits, {}, parts.bank + ' ' + parts.rest};
    case AccountLayout::CheckBankAccount:
        return {parts.checkDigits, {}, account.mid(3, withBank)};
    case AccountLayout::Nrb:
        return {parts.checkDigits, {}, parts.bank + parts.rest};
    default:
        return {{}, {}, account.left(withBank)};
    }
}

/// `text` begins with the bank's number.
static WholeAccount wholeOf(QString text)
{
    if (text.size() < 10 || !IsAllDigits(text.left(8)) || IsDigitChar(text[8]))
        return {};
    const bool grouped = ClassifyBankAccount(text) == AccountLayout::Groups;
    const QChar separator = grouped ? u' ' : text[8];
    if (grouped)
        text.insert(4, u' ');
    return {grouped ? AccountLayout::SixGroups : AccountLayout::BankAndAccount,
            NrbCheckDigits(text, AccountText::Whole) + separator + text, text};
}

WholeAccount CheckRecipientAccountLayout(const AccountParts &parts)
{
    const WholeAccount spaced = wholeOf(parts.bank + ' ' + parts.rest);
    return spaced.layout == AccountLayout::BankAndAccount ? wholeOf(parts.bank + '-' + parts.rest) : spaced;
}

WholeAccount CheckPayerAccountLayout(const AccountParts &parts)
{
    return wholeOf(parts.rest);
}

QString FormatAccountForPrint(const AccountParts &parts)
{
    const QString account = parts.checkDigits + parts.bank + parts.rest;
    return IsValidNrb(account) ? FormatAccountNumber(account) : QString();
}

QString FormatAccountNumber(const QString &account)
{
    const QString digits = DigitsOnly(account);
    if (!IsValidNrb(digits))
        return account;
    if (digits.size() == 26)
        return digits.left(2) + ' ' + SplitIntoChunks(digits.mid(2), 4, " ").trimmed();
    return digits.left(2) + ' ' + digits.mid(2, 8) + ' ' + digits.mid(10);
}
