#pragma once

#include "payments/interest.h"
#include "settlements/items.h"

/// What the firm writes to those who owe it something; the numbers are stored.
enum class LetterKind { Reminder, Demand, InterestNote, Balance, Compensation, Uncollectable };

struct LetterTerms {
    LetterKind kind = LetterKind::Reminder;
    QDate day; ///< of issue; a compensation notice tells of what was set off on it
    int daysToPay = 7;
    Currency costs; ///< of court and enforcement, for a protocol that a debt can't be collected
};

/// One line of a letter, in the letter's currency.
struct LetterLine {
    int document = 0;
    int payment = 0;
    int side = 0; ///< 0 is owed to the firm
    QString number;
    QDate issued;
    QDate due;
    Currency amount;
    QDate paidOn;
    int daysLate = 0;
    QString rates; ///< "13; 8": the yearly rates over these days
    Currency interest;
    // Of a compensation: the other side's document.
    QString otherNumber;
    QDate otherIssued;

    bool operator==(const LetterLine &) const = default;
};

struct Letter {
    int contractor = 0;
    int currency = 0;
    std::vector<LetterLine> lines;
    Currency amount; ///< sum of the lines; of a balance above 0 in the firm's favour
    Currency interest;
    Currency interestPln; ///< the same of an interest note, in zł
    Currency remains; ///< of a compensation: what is still open of these documents, above 0 in the firm's favour
};

/// The letters of one kind that these items call for: one for each contractor and currency. Interest in a currency is
/// reckoned and asked for in that currency.
///
/// - Reminder, demand and protocol list what is overdue; a demand adds interest up to the day.
/// - An interest note lists what was paid late, but for what was set off or is in a note already.
/// - A balance lists all that was open on its day, and payments without a document, which lower it.
/// - A compensation notice lists the pairs that were set off on that day.
std::vector<Letter> composeLetters(const SettlementItems &items, const LetterTerms &terms, const InterestRules &rules);

/// Whether it was paid by the debtor, and is in no interest note yet. What was set off bears no interest.
bool mayHaveNote(const SettlementItem &item);

/// The yearly rates in force over the days late, in their order: "13; 8".
QString ratesText(const InterestRules &rules, QDate due, QDate paid);

// Marks of an instalment, as lists show them.

/// Whether a letter about its document was about this instalment: it was due before that day, and not paid on it.
bool isAbout(QDate letter, QDate due, QDate paid);
QString isAboutSql(const QString &letter, const QString &payment); ///< the same over a column and a row of PLATNOSC
/// "O" for an interest note that was issued, "U" when it was paid in part, "Z" when it was paid.
QString interestNoteMark(Currency interest, Currency paid);
QString interestNoteMarkSql(const QString &interest, const QString &paid);
