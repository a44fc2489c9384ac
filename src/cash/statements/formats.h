#pragma once

#include "cash/statements/statement.h"
#include <QDate>

/// By what an operation is known again when its day, amount and account are the same.
enum class OperationMark {
    Number, ///< the bank numbers its operations
    StatementNumber, ///< it numbers only its statements: the same operation in another one is asked about
    LastNumber, ///< the same, behind the "/": what stands before it counts the lines of one file
    Texts,
    NumberAndTexts, ///< two operations may have one number: the second one gets a "!"
    Nothing, ///< a file tells everything of a day
};

/// The programs and banks whose files are read. What sets them apart stands here, but for the files' own layout.
struct StatementFormat {
    const char *system; ///< as an account names it, see `ImportSystemNames`
    StatementReader read;
    OperationMark mark;
    /// Whether one file holds more than a report: then the user is asked, and the payments outside of its dates are
    /// left out. Files of the others are refused.
    bool partly = false;
    const char *emptyLines = ""; ///< how the question calls them
    const char *otherCurrency = nullptr; ///< followed by its code
    bool forDesks = false; ///< also of cash desks
};

/// Throws for a name that isn't one.
const StatementFormat &statementFormat(const QString &system);
CodePage lettersOf(const QString &system, const QByteArray &bytes); ///< in which that program wrote the file

/// The report that a file is read into.
struct StatementReport {
    int id = 0;
    bool ofBank = true;
    int owner = 0; ///< its bank account or cash desk
    QString name; ///< of these
    QString account; ///< number of the bank account
    bool inZloty = true;
    QDateTime from, to;
};

/// Refuses the statement of another account, and one in a foreign currency.
void checkAccounts(const BankStatement &statement, const StatementFormat &format, const QString &ownAccount);

/// Leaves the payments inside the report's dates, asking the user where the format allows it. Refuses a file without
/// any, one with others where it doesn't, and what is booked up to `closed` (null: nothing is).
void keepInside(BankStatement &statement, const StatementFormat &format, const StatementReport &report, QDate closed);

/// An item that was read from a file before, as the file told it: users may have put it right since.
struct KnownOperation {
    QDate day;
    Currency amount;
    QString otherSide;
    QString number;
    QString texts;
};
KnownOperation operationOf(const StatementEntry &entry);
QString toText(const KnownOperation &operation); ///< as an item keeps it, "@Wyciag"; it begins with the day
KnownOperation operationFrom(const QString &text);

/// Which entries were read before. One item stands for one payment: equal ones in a file are all real.
std::vector<bool> readBefore(const std::vector<StatementEntry> &entries, const std::vector<KnownOperation> &known,
                             OperationMark mark);
