#pragma once

#include <QString>

// Numbers of bank accounts, tax payers and people, and postal addresses, as users type them.

/// The digits that check sums are made of: letters become 10 to 35, all other signs go.
QString BankAccountToDigits(QStringView text);
enum class AccountText {
    WithoutCheckDigits,
    Whole ///< may carry check digits, which are left out or, when right, given back
};
/// The two check digits that make a Polish account number (NRB) of the text, "02" to "98"; "" for fewer than 8 signs.
QString NrbCheckDigits(const QString &text, AccountText kind);
/// 26 digits with right check digits, with or without blanks; also the 19-digit numbers of some cooperative banks.
bool IsValidNrb(const QString &text);

/// How an account number is laid out; the numbers are those of the transfer module.
enum class AccountLayout {
    SixGroups = 0, ///< bank and account in groups of four
    PrintedNrb = 1, ///< check digits and six groups of four
    BankAndAccount = 2, ///< the older one: 8 digits of the bank, a sign, anything
    CheckBankAccount = 3, ///< check digits, a sign, 8 digits of the bank, a sign, anything
    Groups = 4, ///< 8 digits and four groups of four, or four groups of four
    Unknown = 5,
    Nrb = 6, ///< right, in some other layout
};
AccountLayout ClassifyBankAccount(const QString &text);
/// What is wrong with an account number, as told to the user; "" when nothing is. `checkDigits` are those shown beside
/// it.
QString bankAccountFault(const QString &account, const QString &checkDigits);

/// The eight digits that name the bank: those behind the check digits of a right NRB, else the first ones.
QString bankNumberOf(const QString &account);

struct AccountParts {
    QString checkDigits; ///< "" when the text has none
    QString bank; ///< "" for four groups of four digits alone
    QString rest; ///< with the separators that it had
};
/// Refuses no text: one of no known layout is cut as the older numbers are.
AccountParts SplitRecipientAccount(const QString &account);

QString NormalizeNip(const QString &text); ///< without separators and a leading "PL"
bool isValidNip(const QString &text); ///< both: length and check digit, separators allowed
bool isValidPesel(const QString &text);

/// The place, from 1, of the first postal code DD-DDD before a blank or the end; 0 when there is none.
int FindPostalCodePos(const QString &text);
QString JoinHouseFlat(const QString &house, const QString &flat); ///< "5/7", or "5"

struct Address {
    QString street, house, flat, postalCode, town, postOffice;
};
/// In one line: "ul.Polna 5/7, 00-001 Warszawa". The town stands by itself when the post office is elsewhere.
QString formatAddress(const Address &address);
