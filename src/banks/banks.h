#pragma once

#include "data/dm.h"
#include <QSet>

/// The rules of the banks, of the firms' own bank accounts and of the tax offices in `DM()`.
///
/// The bank of an account follows from its number. Of a firm's accounts in one currency at most one is the default.
class TdtmBanks : public DataModule {
public:
    TdtmBanks();

private:
    void bindTaxOffices();

    // bankaccounts.cpp
    void bindAccounts();
    void bindAccountFields();
    void ensureMainAccount();
    void checkAccount();
    void checkNumbering();
    void KeepOneDefaultBankAccount();
    void PropagateDivideIntoUsers();
};

/// "@I" of the bank that keeps the account; null when the dictionary doesn't have it.
QVariant bankOfAccount(const QString &account);
QString bankName(const QVariant &bank); ///< by its "@I"; "" for none

/// Keeps "Konto" and "@IBank" of a table in step: an account finds its bank, and a bank that is chosen begins the
/// account, unless the account is one of that bank already.
void bindAccountToBank(QzTable &table);

/// The bank of a tax office: that of `account`, or without one of the first account that the office has.
QVariant bankOfTaxOffice(const Dataset &office, const QString &account);

enum class OfficeAccount { Cit, Vat, Pit, Other }; ///< for which taxes
QString TaxOfficeAccount(OfficeAccount kind); ///< of the row that `DM().UrzSkarbT` stands on

// The current firm's own accounts, `DM().BankAccT`. Numbers are the same when their digits are.

/// Gives a new row of BANKACC the settings that an account starts with.
void setAccountDefaults(Table &account);
/// Whether the number is one of them; the table stands on that account then.
bool IsOwnBankAccount(const QString &number);
bool FindOwnBankAccount(const Dataset &transfer); ///< the same for the account that a transfer is paid from
QString BankAccPrintSection(); ///< where the print settings of the account's transfers are kept
bool HasBankAccountMarker(); ///< whether documents name an account of the contractor: a file in the database says so

/// The keys of a dictionary, BANK or URZSKARB, that any firm of the installation names.
QSet<int> keysInUse(const QString &dictionary);

/// What the user chooses from: the banking systems that transfers are exported to, and that statements come from.
QStringList BankSystemNames();
QString bankSystemOfCode(const QString &code); ///< the name of "@System" in an account; "" for an unknown one
QStringList ImportSystemNames();
QString importSystemOf(int account); ///< the one chosen for that account of BANKACC; "" for none
