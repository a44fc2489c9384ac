#pragma once

#include <QDate>
#include <QList>

class Currency;

// What users do with rows that they chose in a settlements window. The rows may belong to several documents; all is
// done or nothing. Each function first asks and refuses what an edit of these documents would, then reads the rows
// again: what a colleague has paid meanwhile is refused.

/// "Skojarz": payments that no document asked for pay the chosen instalments, the oldest due date first. Without such
/// payments, instalments of both sides are set off against each other on `day`.
void associateItems(const QList<int> &payments, QDate day);
/// Whether `associateItems` would set these off, which needs a day, and whether one of them isn't due then yet.
struct PlannedAssociation {
    bool isCompensation = false;
    QDate lastDue;
};
PlannedAssociation planAssociation(const QList<int> &payments);

void divideItem(int payment, Currency amount, QDate due); ///< "Podziel"
void mergeItems(const QList<int> &payments, int kept); ///< "Połącz"
void dissociateItems(const QList<int> &payments); ///< "Usuń skojarzenie", of those that have one
