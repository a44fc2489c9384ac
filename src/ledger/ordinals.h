#pragma once

#include <QDate>
#include <QVariant>
#include <map>
#include <set>

/// How a firm numbers its ledger ("Lp"): in the order of entry dates, anew each year or month. Entries that are only in
/// the VAT register have no number, nor, where revenue alone is taxed, those without revenue.
///
/// Numbers are written in the transaction that stores the entry, so that they have neither holes nor doubles, whoever
/// types at the same time. An entry at the end of the books costs nothing more; one between others shifts those behind
/// it, and no others. Of these the next few hundred are written anew. For the rest of a larger book KSIEGLP notes from
/// which day on the numbers are how much higher than KSIEGA holds them: so who shows, prints or searches "Lp" asks for
/// `numberSql`, or calls `writeOut` before he reads the table as it is.
struct Numbering {
    bool monthly = false;
    bool onlyRevenue = false;
    int first = 1; ///< the first number of the period below; all others begin with 1
    int year = 0, month = 1;

    static Numbering ofFirm();

    QDate periodBegin(QDate date) const;
    QDate periodEnd(QDate date) const;
    int firstNumber(QDate date) const; ///< of the period that holds the date
    bool isNumbered(bool onlyVatRegister, bool hasRevenue) const
    {
        return !onlyVatRegister && (hasRevenue || !onlyRevenue);
    }
};

class QzTable;

/// The number of an entry, in a SELECT where `entry` stands for KSIEGA. Null where it has none.
QString numberSql(const QString &entry);
QVariant numberOf(int entry);
/// A view of KSIEGA shows them so, or another table whose `entry` names one.
void ShowNumbersOf(QzTable &rows, const QString &entry = "@I");
/// How much higher the numbers of a day are than KSIEGA holds them.
int numbersRaised(QDate day);
/// The same for many rows, as it is now.
class RaisedNumbers {
public:
    RaisedNumbers();
    int on(QDate day) const;

private:
    std::map<QDate, int> m_from; ///< all that is noted up to that day
};

/// Where an entry comes that is about to be written.
struct PlaceInBooks {
    int number; ///< from those before it
    bool isLast; ///< of its period: nobody has to move on
};
PlaceInBooks placeInBooks(const Numbering &numbering, QDate date, int entry);
/// Numbers the entries of these days anew, and the internal documents made with them. Answers whether any changed.
bool renumber(const Numbering &numbering, QDate from, QDate to);
/// After entries of these days came, went or changed whether they are numbered: those behind them follow. Answers
/// whether there are any.
bool renumberBehind(const Numbering &numbering, const std::set<QDate> &days);
/// Numbers an entry that was written by itself. Those behind it follow at the end of the open transaction, once for all
/// that it writes.
void numberWritten(const Numbering &numbering, int entry);
/// The same after one of that day was deleted.
void closeNumbers(const Numbering &numbering, QDate date);

bool areNumbersRaised(); ///< KSIEGA holds others than those that are shown
void writeNumbers(); ///< so that it holds them all
/// Earlier versions noted days whose numbers they wrote later; if they were stopped before, this is done now.
void finishOldNumbers(const Numbering &numbering);
