#pragma once

#include "base/accounts.h"

// Everywhere an account is one text, as the user typed it; banks and transfer orders want it in parts. Nothing here
// refuses a text: one of no known layout is cut as the older numbers are.

/// The eight digits that name the bank: those behind the check digits of a right NRB, else the first ones.
QString bankNumberOf(const QString &account);

struct AccountParts {
    QString checkDigits; ///< "" when the text has none
    QString bank; ///< "" for four groups of four digits alone
    QString rest; ///< with the separators that it had

    bool operator==(const AccountParts &) const = default;
};
AccountParts SplitRecipientAccount(const QString &account);
/// The payer's bank number is not kept by itself: `rest` begins with it, and `bank` is empty.
AccountParts SplitPayerAccount(const QString &account);

/// An account put together again, with check digits that are reckoned anew.
struct WholeAccount {
    AccountLayout layout = AccountLayout::Unknown; ///< or SixGroups, BankAndAccount; only these two have texts
    QString withCheckDigits;
    QString withoutCheckDigits;

    bool operator==(const WholeAccount &) const = default;
};
WholeAccount CheckRecipientAccountLayout(const AccountParts &parts);
WholeAccount CheckPayerAccountLayout(const AccountParts &parts);

/// "83 1010 1023 0000 2613 9510 0000" of a payer or a recipient; "" when the parts make no right NRB.
QString FormatAccountForPrint(const AccountParts &parts);
/// The same for a text whose digits make one, whatever stands between them; any other text as it is.
QString FormatAccountNumber(const QString &account);
