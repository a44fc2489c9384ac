#include "ui/files/textexport.h"

#include "base/accounts.h"
#include "base/codepages.h"
#include "base/formats.h"
#include "base/text.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "ui/files/textlines.h"
#include <QRegularExpression>

/// What a spreadsheet would reckon with, in place of showing it, gets a blank before it: "=1+1", "@SUM(A1)",
/// "-1+cmd|…", but no number. Also inside a text, where a file without signs around its fields, or one that is read
/// with another separator, begins a field.
static QString withoutFormulas(QString text)
{
    static const QRegularExpression formula("((?:^|[,;|\t])\"*)(?==|[@+-].*\\p{L})");
    return text.replace(formula, "\\1 "); // others pass by blanks around a field
}

QString exportedText(const Field &field)
{
    Formats plain = formats();
    plain.thousands = QChar();
    const FormatsGuard guard(plain);
    const bool hidden = field.isConcealed();
    if (field.type() == FieldType::Currency && !field.isNull() && !hidden)
        return formatAmount(field.asCurrency()); // without its currency a spreadsheet takes it for a number
    QString text = field.type() == FieldType::Memo ? field.asString() : field.displayText();
    text = decodeWin1250(encodeWin1250(text)); // as the file will hold it: "＝" becomes "="
    text.replace(u'\r', u' ').remove(u'\n');
    return withoutFormulas(text);
}

QString multiCashBank(const Dataset &bank)
{
    return bank["Nr banku"].asString().left(8) + '\t' + bank["Nazwa"].asString() + "\tNie";
}

/// The number of the bank and the account at it. An NRB stays whole: without its check digits no bank takes it. So does
/// a foreign account, which names no bank of ours.
static AccountParts multiCashAccount(const QString &account)
{
    if (IsValidNrb(account))
        return {{}, bankNumberOf(account), DigitsOnly(account)};
    if (ClassifyBankAccount(account) == AccountLayout::Unknown)
        return {{}, {}, account};
    return SplitRecipientAccount(account);
}

/// The bank's number stands without quotes.
QString multiCashContractor(const Dataset &contractor)
{
    QStringList texts(contractor["Skrot"].asString());
    for (int line = 1; line <= 4; ++line)
        texts.append(MemoFieldLine(contractor["Dane"], line));
    const AccountParts account = multiCashAccount(contractor["BankKonto"].asString());
    const QString number = account.bank.isEmpty() ? contractor["BankNr"].asString().left(8) : account.bank;
    const QString bank = // by its number: it may have come into the dictionary after the contractor
        database().value(R"(SELECT "Nazwa" FROM bin."BANK" WHERE "Nr banku" IN (?1,?1||'-'))", {number}).toString();
    return textLine(texts, {}) + ',' + number + ',' + textLine({account.rest, bank}, {});
}
