/*
 * Reads account numbers, tax and personal numbers and postal codes as users type them, and puts
 * addresses into one line. Account work rests on two tests: IsValidNrb reckons the check digits
 * anew through NrbCheckDigits, and ClassifyBankAccount compares the text with a table of shapes,
 * asking IsValidNrb only when no shape fits. bankAccountFault and SplitRecipientAccount act on the
 * layout found. A known shape alone proves nothing about the check digits.
 */
#include "base/accounts.h"

#include "base/text.h"
#include <QRegularExpression>
#include <initializer_list>

// Letters follow the IBAN rule, so "PL00" gives "252100". Setting bit 0x20 turns a capital into
// its small letter; the test for codes under 0x80 keeps letters of other alphabets out.
QString BankAccountToDigits(QStringView text)
{
    QString digits;
    for (const QChar c : text) {
        const char16_t lower = c.unicode() | 0x20;
        if (IsDigitChar(c))
            digits += c;
        else if (c.unicode() < 0x80 && lower >= u'a' && lower <= u'z')
            digits += QString::number(lower - u'a' + 10);
    }
    return digits;
}

/// Whether the text has this shape: D a digit, - any other character.
static bool hasShape(const QString &text, const char *shape)
{
    qsizetype at = 0;
    for (; shape[at]; ++at)
        if (at >= text.size() || IsDigitChar(text[at]) != (shape[at] == 'D'))
            return false;
    // A longer text passes too, since only its beginning is compared.
    return true;
}

QString NrbCheckDigits(const QString &text, AccountText kind)
{
    if (text.size() < 8)
        return {};
    QString account = text;
    if (kind == AccountText::Whole) {
        if (IsValidNrb(text))
            return DigitsOnly(text).left(2); // "PL94 1090 …" too
        // Check digits that are there but not right are cut off before the reckoning: three signs
        // of "94 1090…", but two of "9410901522-…", where no separator follows them.
        if (hasShape(text, "DD-"))
            account.remove(0, 3);
        else if (hasShape(text, "DDDDDDDDDD-"))
            account.remove(0, 2);
    }
    // The remainder is carried from digit to digit, so the long number never has to fit an
    // integer. 109015220000000052255177 with "252100" behind it leaves 4, and 98 - 4 gives "94".
    int remainder = 0;
    for (const QChar digit : BankAccountToDigits(QString(account + "PL00")))
        remainder = (remainder * 10 + digit.digitValue()) % 97;
    return QString::number(98 - remainder).rightJustified(2, u'0');
}

bool IsValidNrb(const QString &text)
{
    const QString digits = DigitsOnly(text);
    if (digits.size() != 26 && digits.size() != 19)
        return false;
    if (NrbCheckDigits(digits.mid(2), AccountText::WithoutCheckDigits) != digits.left(2))
        return false;
    // A dash is taken only in the 19-digit numbers, and there the first one must be the eleventh
    // sign, behind the check digits and the bank.
    const auto dash = text.indexOf(u'-');
    return dash < 0 || (digits.size() == 19 && dash == 10);
}

AccountLayout ClassifyBankAccount(const QString &text)
{
    struct Layout {
        AccountLayout code;
        const char *shape;
        int length; ///< 0: something must follow the shape
    };
    // The first fit wins, so the row of 28 signs must stand before BankAndAccount, whose shape is
    // its beginning. A length of 0 asks for at least two signs behind the shape.
    static constexpr Layout layouts[]{
        {AccountLayout::Groups, "DDDDDDDD-DDDD-DDDD-DDDD-DDDD", 28},
        {AccountLayout::Groups, "DDDD-DDDD-DDDD-DDDD", 19},
        {AccountLayout::BankAndAccount, "DDDDDDDD-", 0},
        {AccountLayout::CheckBankAccount, "DD-DDDDDDDD-", 0},
        {AccountLayout::SixGroups, "DDDD-DDDD-DDDD-DDDD-DDDD-DDDD", 29},
        {AccountLayout::PrintedNrb, "DD-DDDD-DDDD-DDDD-DDDD-DDDD-DDDD", 32},
    };
    for (const Layout &layout : layouts)
        if (hasShape(text, layout.shape)
            && (layout.length ? text.size() == layout.length : text.size() > qsizetype(qstrlen(layout.shape)) + 1))
            return layout.code;
    // Unbroken digits match no shape, so here the check digits decide.
    return IsValidNrb(text) ? AccountLayout::Nrb : AccountLayout::Unknown;
}

QString bankAccountFault(const QString &account, const QString &checkDigits)
{
    if (account.isEmpty())
        return {};
    if (ClassifyBankAccount(account) == AccountLayout::Unknown)
        return "Nieprawidłowy numer rachunku bankowego lub zła liczba kontrolna\r\n\r\n"
               "Nr rachunku powinien być wprowadzony w jednym z dwóch dozwolonych formatów:\r\n\r\n"
               "- starym: po obowiązkowych pierwszych 8 cyfrach i kresce następuje dowolny ciąg cyfr, np:\r\n"
               "10901522-1699986-128-00-0-999\r\n\r\n"
               "- nowym (NRB): pierwsze 2 cyfry oznaczają liczbę kontrolną, kolejne 8 to nr banku a pozostałe, zwykle "
               "16 "
               "cyfr, to właściwy nr rachunku, dodatkowo opcjonalnie można wprowadzić odstępy między grupami cyfr, "
               "np.:\r\n"
               "94109015220000000052255177 lub\r\n"
               "94 10901522 00000000 52255177 lub\r\n"
               "94 1090 1522 0000 0000 5225 5177";
    // A shape such as "94 1090 …" was accepted without any reckoning, so its check digits are
    // compared here with those that the caller passes.
    if (hasShape(account, "DD-") && account.left(2) != checkDigits)
        return "Nieprawidłowy numer rachunku bankowego\r\n\r\n"
               "Liczba kontrolna (pierwsze 2 cyfry) nie zgadza się z dalszą częścią numeru rachunku.";
    return {};
}

QString bankNumberOf(const QString &account)
{
    return DigitsOnly(account).mid(IsValidNrb(account) ? 2 : 0, 8);
}

AccountParts SplitRecipientAccount(const QString &account)
{
    constexpr int longestRest = 42;
    switch (ClassifyBankAccount(account)) {
    case AccountLayout::SixGroups:
        // The first nine signs are two groups with a separator between them; the tenth is a
        // separator too and is dropped.
        return {{}, DigitsOnly(account.left(9)), account.mid(10, longestRest)};
    case AccountLayout::PrintedNrb:
        // "83 1010 1023 0000 2613 9510 0000" becomes "83", "10101023" and "0000 2613 9510 0000".
        return {account.left(2), DigitsOnly(account.mid(3, 9)), account.mid(13, longestRest)};
    case AccountLayout::CheckBankAccount:
        return {account.left(2), account.mid(3, 8), account.mid(12, longestRest)};
    case AccountLayout::Nrb: {
        const QString digits = DigitsOnly(account);
        return {digits.left(2), digits.mid(2, 8), digits.mid(10)};
    }
    case AccountLayout::Groups:
        // Four groups alone hold no bank. The layout of 28 signs begins with the bank and is cut
        // below like an older number.
        if (account.size() == 19)
            return {{}, {}, account};
        break;
    case AccountLayout::BankAndAccount:
    case AccountLayout::Unknown:
        break;
    }
    return {{}, account.left(8), account.mid(9, longestRest)};
}

QString NormalizeNip(const QString &text)
{
    const QString number = StripSeparators(text);
    return number.startsWith("PL") ? number.mid(2) : number;
}

/// The digits times their weights, modulo 11 or 10, give the last one. What to make of a remainder of 10 differs.
enum class RemainderTen { IsZero, IsWrong };
static bool checkDigitFits(const QString &digits, std::initializer_list<int> weights, int modulus,
                           RemainderTen ten = RemainderTen::IsZero)
{
    // The length is tested first: there must be one digit more than weights, so the loop and
    // digits.back() can't run past the end.
    if (digits.size() != qsizetype(weights.size()) + 1 || !IsAllDigits(digits))
        return false;
    int sum = 0;
    for (qsizetype at = 0; const int weight : weights)
        sum += weight * digits[at++].digitValue();
    const int remainder = sum % modulus;
    if (remainder == 10 && ten == RemainderTen::IsWrong)
        return false;
    return remainder % 10 == digits.back().digitValue();
}

bool isValidNip(const QString &text)
{
    const QString nip = NormalizeNip(text);
    // 1234563218 sums to 118, and 118 % 11 is 8, its last digit.
    return checkDigitFits(nip, {6, 5, 7, 2, 3, 4, 5, 6, 7}, 11, RemainderTen::IsWrong);
}

bool isValidPesel(const QString &text)
{
    // These weights are the usual 1, 3, 7, 9 taken from 10, so the remainder is the check digit
    // itself and needs no subtraction.
    return checkDigitFits(StripSeparators(text), {9, 7, 3, 1, 9, 7, 3, 1, 9, 7}, 10);
}

int FindPostalCodePos(const QString &text)
{
    static const QRegularExpression code("[0-9]{2}-[0-9]{3}(?= |$)");
    // indexOf gives -1 when nothing matches, which becomes 0.
    return int(text.indexOf(code)) + 1;
}

QString JoinHouseFlat(const QString &house, const QString &flat)
{
    return flat.isEmpty() ? house : house + '/' + flat;
}

QString formatAddress(const Address &address)
{
    const QString house = JoinHouseFlat(address.house, address.flat);
    const QString post = address.postOffice.isEmpty() ? address.town : address.postOffice;
    const bool hasStreet = !address.street.isEmpty();
    // Without a street the house number goes behind the town: "Lipowo 5, 00-001 Warszawa".
    QStringList parts = {(hasStreet ? "ul." + address.street : address.town) + ' ' + house,
                         hasStreet && address.town != post ? address.town : QString(), address.postalCode + ' ' + post};
    // Missing fields leave lone blanks, so the parts are trimmed before the empty ones are
    // removed; otherwise join would write stray commas.
    for (QString &part : parts)
        part = part.trimmed();
    parts.removeAll(QString());
    return parts.join(", ");
}
