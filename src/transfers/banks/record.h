#pragma once

#include "base/codepages.h"
#include "base/row.h"
#include "transfers/banks/options.h"
#include <optional>

struct BankSystem;

/// What the transfers' files name beside the transfers themselves, read once for an export.
struct PayerData {
    struct Bank {
        QString number; ///< as typed, "1010 1023" too
        QString name;
    };
    struct Account {
        int id = 0; ///< "@I"
        QString number; ///< as typed
        QString client; ///< its number in the bank's system
        std::optional<QString> system; ///< its transfers go there, "" for onto paper; nothing: it doesn't say
    };
    QList<Bank> banks;
    QList<Account> accounts; ///< of the firm
    QString firmName1, firmName2; ///< as on its transfers

    QString bankOf(const QString &number) const; ///< its name; "" for none
    QString bankThatBegins(const QString &number) const; ///< the same for one typed in any way
};

/// One transfer as the writers of bank files take it: texts cut into lines of the width that the system has, accounts
/// in the forms that the formats ask for, and the title lines of taxes and of ZUS. Whatever was typed holds only what
/// can't be taken for a separator of the file.
struct TransferExportRecord {
    enum Kinds { Ordinary, Tax, Zus };

    TransferExportRecord(const Row &transfer, int ordinal, const BankSystem &system, const ExportOptions &options,
                         const PayerData &payer);

    int Kind;
    int Ordinal; ///< of its row, counted with those that are not exported
    Currency Amount;
    QDate DateOfTransfer;
    QString CurrencyCode;

    QString Title1, Title2, Title3, Title4;
    QString TitleText1, TitleText2; ///< whole
    QString Obligation; ///< what is paid: the identification of a tax, the number of ZUS's decision

    QString PayerBankName, PayerBankNumber, PayerAccountTail, PayerAccountRaw, PayerCheckDigits;
    QString PayerName1A, PayerName1B, PayerName2A, PayerName2B, PayerName1, PayerName2;
    QString PayeeBankName, PayeeBankNumber, PayeeAccountTail, PayeeCheckDigits, PayeeBankDashAccount;
    QString PayeeName1A, PayeeName1B, PayeeName2A, PayeeName2B, PayeeName1, PayeeName2;
    QString PayeePostalCode, PayeeAddressName, PayeeAddress1, PayeeAddress2; ///< the address without its postal code

    QString PayerId, IdType; ///< the tax number or what takes its place
    QString PeriodYear, PeriodType, PeriodNumber; ///< of a tax
    QString SecondIdType, SecondId, PaymentType, Declaration, DeclarationNumber; ///< of ZUS

    QString OwnAccountText; ///< the payer's account as the firm keeps it
    QString PayerClientNumber;
    bool OwnTransfer; ///< between accounts of the firm in one bank

    // --- Accounts
    QString PayerAccountText() const; ///< 26 digits, or what was typed
    QString PayeeAccountText() const;
    QString PayerAccountWithBank() const; ///< where the user wants it: the bank's number in front
    QString PayeeAccountWithBank() const;
    QString PayerIban() const;
    QString PayeeIban() const;

    // --- Addresses
    QString PayeeStreet() const;
    QString PayeeCity() const;
    QString PayerStreet() const;
    QString PayerCity() const;

    // --- Title lines of every kind
    /// Four lines. Taxes: identifier, its type, period, symbol and obligation. ZUS: payer, second identifier, period,
    /// obligation. The separators stand inside the period of a tax, and inside the second and third line of ZUS.
    QStringList titleLines(const QString &inPeriod, const QString &inZus) const;
    QString period() const { return PeriodYear + PeriodType + PeriodNumber; }
    QString declarationYearFirst() const { return Declaration.mid(2) + Declaration.left(2); }
    QString wholeTitle() const
    {
        return Title1.trimmed() + ' ' + Title2.trimmed() + ' ' + Title3.trimmed() + ' ' + Title4.trimmed();
    }
    QString symbolAndObligation() const { return Title1.trimmed() + ' ' + Obligation.trimmed(); }
    /// In one line: "5261234567 N 12M02", "5261234567/R012345675/S03201201/"
    QString taxLine() const;
    QString zusLine() const;

    // --- Values as texts
    QString amount(QChar point = u'.') const;
    QString grosze() const;
    QString date(const QString &pattern) const { return DateOfTransfer.toString(pattern); }

    const BankSystem &system;
    const ExportOptions &options;

private:
    QString held(QString text) const; ///< as the file can hold it
    QString textOf(const Row &transfer, const char *column) const;
    void fillPayer(const Row &transfer, const PayerData &payer);
    void fillPayee(const Row &transfer, const PayerData &payer);
    void fillTitles(const Row &transfer);
    void fillIdentifiers(const Row &transfer);
    void fillName(const QString &typed, QString &whole, QString &first, QString &second) const;
    void splitAddress(QString name, QString address);

    CodePage m_page;
    QString m_zusPayerAddress;
};
