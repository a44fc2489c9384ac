#pragma once

#include "entries/currententry.h"

void checkOnlyStocktaking(QDate date, int entry); ///< a day has one: throws

/// Entries that seem to hold the document of the current one already: the same number of the same contractor, or of
/// another own sale. A cost without a contractor is known by its day and amount, too.
struct SameDocument {
    QString text; ///< which these are, for the user; "" when there are none
    bool exactly = false; ///< the number is the same to the letter, or all but its writing is
};
SameDocument findSameDocument(const CurrentEntry &entry);
int entriesOfNumber(const CurrentEntry &entry); ///< others, of whomever
/// Tells of it as soon as it is typed, without keeping the user from typing on.
void noteSameDocument(const CurrentEntry &entry);

/// What is said of duplicates before the current entry is stored.
class Duplicates {
public:
    explicit Duplicates(CurrentEntry &entry) : m_entry(entry), tblKsiega(entry.tblKsiega) { }

    void refuseStocktaking() const; ///< the second one of a day
    void ask();
    /// In the transaction that writes: somebody else may have stored the same while the questions stood open.
    void refuseTypedMeanwhile() const;

private:
    CurrentEntry &m_entry;
    QzTable &tblKsiega;
    int m_ofSameNumber = 0; ///< entries, when its user was asked about them
};
