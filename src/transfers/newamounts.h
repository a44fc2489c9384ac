#pragma once

#include "base/currency.h"
#include <QList>
#include <QString>

// What is to be paid was reckoned anew. Transfers that were prepared for it and still wait are named, and take the new
// amount when the user agrees; what the bank has already is left out of it. They are looked for in the books of these
// firms, each of which can pay.

/// A row of a declaration, as transfers name it.
struct DeclarationLink {
    QString column; ///< of NPRZELEW: "@IVat7"
    int id = 0;
};
void followDeclaration(const DeclarationLink &declaration, Currency toPay, const QList<int> &firms);
/// Of a declaration that had nothing to pay before it was corrected: whether a transfer is to be prepared, which none
/// of the firms has.
bool isTransferWanted(const DeclarationLink &declaration, Currency toPay, const QList<int> &firms);

/// How much more is due for a month, or less.
struct ContributionsChange {
    QString nip;
    int year = 0, month = 0;
    Currency social, health, labourFund;
};
void followContributions(const QList<ContributionsChange> &changes, const QList<int> &firms);
