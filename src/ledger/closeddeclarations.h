#pragma once

#include <QDate>
#include <QStringList>

// Declarations that are closed: what an entry changes afterwards is missing in them. The names are for questions.

/// "VAT-7K", when the declaration of the current firm that holds the day is closed; else "".
QString ClosedVatDeclaration(QDate day, bool taxi);
/// "PIT-5L (kwartalna) dla właściciela JAN ŻAK", for each owner of the current firm whose declaration is closed.
QStringList ClosedIncomeDeclarations(QDate day);
