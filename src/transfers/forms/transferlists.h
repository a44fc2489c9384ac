#pragma once

#include "base/row.h"
#include "print/printout.h"

/// "Zbiorcze polecenie przelewów": the orders of one day and currency from one account on a page that is signed once.
/// `account` is the paying one with its name.
Printout collectiveOrder(const QList<Row> &transfers, const QString &account);

/// "Lista kontrolna": transfers and deposits with their sums, to be compared before they go to the bank.
Printout controlList(const QList<Row> &transfers);
