#pragma once

#include "base/row.h"
#include "core/numbering.h"
#include <QDateTime>

enum class CashItemKind { Receipt = 0, Payment = 1, Other = 2 }; ///< "Rodzaj" of KP: KP, KW, "Inny"

/// What items ask of their report.
struct CashReport {
    int id = 0; ///< 0: there is none
    bool ofBank = false;
    int desk = 0; ///< "@I" in DOCTYPE
    int account = 0; ///< "@I" in BANKACC
    int currency = 0;
    QDateTime from, to;
    bool closed = false;
    bool perUser = false; ///< each user has a series of his own
    int otherUser = 0; ///< of the program that it came from, 0: none
    QString otherUserSymbol;

    int numbering() const { return desk > 0 ? desk : account; } ///< "@IDoc" of its items
    int form() const; ///< in which its items are paid: that of the cash desk, "Przelew" in a bank report
    QString name() const; ///< of desk or account
};
CashReport cashReport(const Row &row);
CashReport cashReport(int id);

/// As items are dated: with the time where the firm keeps cash with hours, else the bare day. Compare dates so.
QDateTime cashTime(const QDateTime &time);
QString FormatReportDate(const QDateTime &date); ///< with the time where the firm keeps cash with hours
/// This time when the report covers it, else its nearest end.
QDateTime dateInReport(const CashReport &report, const QDateTime &time);
/// The present time on the working date, as items are dated.
QDateTime workingTime();

/// Numbers a receipt or payout of a cash report as its desk defines it; leaves other items alone.
void numberCashItem(TNr &numbers, QzTable &item, const CashReport &report, const Table &desks);

/// While it lives, documents of a report that came from another program are numbered for the user they had there.
class OtherUsersNumbers {
public:
    explicit OtherUsersNumbers(const CashReport &report) : m_before(NumberingUserSymbol)
    {
        if (report.otherUser > 0)
            NumberingUserSymbol = report.otherUserSymbol;
    }
    ~OtherUsersNumbers() { NumberingUserSymbol = m_before; }
    OtherUsersNumbers(const OtherUsersNumbers &) = delete;
    OtherUsersNumbers &operator=(const OtherUsersNumbers &) = delete;

private:
    QString m_before;
};
