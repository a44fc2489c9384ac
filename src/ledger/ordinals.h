#pragma once

#include <QDate>
#include <optional>

/// How a firm numbers its ledger ("Lp"): in the order of entry dates, anew each year or month. Entries that are only in
/// the VAT register have no number, nor, where revenue alone is taxed, those without revenue.
///
/// Numbers are written in the transaction that stores the entry, so that they have neither holes nor doubles, whoever
/// types at the same time. An entry at the end of the books costs nothing more; one between others shifts those behind
/// it, and no others. Of these the next few thousand follow at once. In a larger book the days of the rest are noted in
/// the same transaction, and `renumberNext` goes on: at the next idle moment, or when somebody needs all numbers.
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

/// The number of an entry that is about to be written, from those before it.
int numberAt(const Numbering &numbering, QDate date, int entry);
/// Numbers the entries of these days anew, and the internal documents made with them. Answers how many changed.
int renumber(const Numbering &numbering, QDate from, QDate to);
/// The same as far as it takes no time, at least the first day; notes the others.
int renumberSoon(const Numbering &numbering, QDate from, QDate to);
/// Numbers an entry that was written by itself. Those behind it follow at the end of the open transaction, once for all
/// that it writes.
void numberWritten(const Numbering &numbering, int entry);
/// The same after one of that day was deleted.
void closeNumbers(const Numbering &numbering, QDate date);
bool isRenumberingDue(); ///< entries that were noted still have their old numbers
void renumberNext(const Numbering &numbering); ///< some thousands of them
void renumberDue(const Numbering &numbering); ///< all of them: for whoever reads, prints or closes a whole book
