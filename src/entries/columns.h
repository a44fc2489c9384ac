#pragma once

#include "data/codes.h"
#include <QDate>

/// What a ledger column is called in the books of a day: "7 - sprzedaż tow.". Without a date the period of work
/// decides. Empty for a column that does not exist.
QString LedgerColumnName(int column, QDate date = {});
/// The code before the dash, "7", as narrow pages show it; empty for a name without one.
QString LedgerColumnShortName(int column);

/// As the list of all positions calls it, in even less room: "7", "U17".
QString ledgerColumnCode(int column);

/// The columns of a set as parameters of a query, in ascending order: ":K9,:K10".
QString LedgerColumnParamList(LedgerColumns columns);
