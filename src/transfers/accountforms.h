#pragma once

#include "base/row.h"

// The accounts of a transfer. It keeps them in pieces: check digits, bank and the rest. Here they are taken apart from
// what the user typed and put together again for paper. `base/accounts.h` takes the payee's apart.

struct PayerAccount {
    QString checkDigits; ///< "" when the text has none
    QString number; ///< bank and account, with the separators that the text had
};
/// Refuses no text: one of no known layout stays as it is.
PayerAccount SplitPayerAccount(const QString &account);

/// How the numbers of a transfer can be written; both are "" for one that isn't laid out as an account.
struct AccountTexts {
    bool isOlder = false; ///< bank, a sign and any digits: printed without check digits
    QString withCheckDigits; ///< these are reckoned, not taken from the transfer
    QString without;
};
AccountTexts CheckPayerAccountLayout(const Row &transfer);
AccountTexts CheckRecipientAccountLayout(const Row &transfer);

// For paper: a number with right check digits in groups, else as its layout says, "" for none.
QString payerAccountOnPaper(const Row &transfer);
QString payeeAccountOnPaper(const Row &transfer);

/// A right number in groups, "83 1010 1023 …"; any other text as it is.
QString FormatAccountNumber(const QString &account);

/// A kind of contribution and the ZUS account that takes it.
struct ZusAccount {
    const char *code; ///< as stored in "Nr rachunku ZUS"
    const char *name; ///< as users see it
    const char *number;
};
/// The accounts since April 2004 and the three before.
const QList<ZusAccount> &zusAccounts();
QString zusAccountNumber(const QString &code); ///< "" for an unknown code
/// From this day on the accounts have letter codes, and the form has other boxes.
inline const QDate newZusAccounts{2004, 4, 1};

/// Since 2018 each payer has one account at ZUS for all contributions. Only ZUS knows its number: it is typed once.
inline const QDate ownZusAccounts{2018, 1, 1};
inline bool isToOwnZusAccount(const Row &transfer)
{
    return transfer["Zus"].asBoolean() && transfer["Data"].asDate() >= ownZusAccounts;
}
/// As banks take it: what goes to such an account is an ordinary transfer for them.
Row asBanksTakeIt(Row transfer);
