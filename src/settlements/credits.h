#pragma once

#include "settlements/letters.h"

/// What speaks against the amount of a letter: money that its contractor paid without telling for what, or above what
/// was asked, credit notes, and what the firm owes him for other things.
struct Credits {
    int contractor = 0;
    int currency = 0;
    QList<int> asked; ///< the payments that the letter asks for
    Currency amount; ///< together, without interest
    SettlementItems items;
    Currency sum;
};
/// Of those letters beside which there are some. `all` has the items of their contractors.
std::vector<Credits> creditsBeside(const std::vector<Letter> &letters, const SettlementItems &all, QDate day);

/// "do zapłaty 1 230,00, na korzyść kontrahenta 300,00 (FK 1 100,00, wpłata z 05-03-2014 200,00)"
QString creditsText(const Credits &credits);

/// "GAMMA: wypłata z 10-02-2014 300,00, KOR 1 123,00": who is to be paid these instalments, and owes the firm credit
/// notes or money that he got without a document.
QStringList creditsOfSuppliers(const QList<int> &payments, QDate day);

/// Pays what the letter asks for with them, the oldest due dates first. Answers whether documents were set off against
/// each other, which the contractor has to be told of.
bool settleCredits(const Credits &credits, QDate day);
