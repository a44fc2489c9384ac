#pragma once

#include "print/printout.h"

/// Adds the official receipt of an e-declaration of `firm` to the printout, as a document with one page. Answers its
/// file; throws and adds nothing when it is none. An owner's has no firm.
QString PrintUpoHtml(Printout &printout, const QString &firm, const QByteArray &upo);
void showUpo(const QString &firm, const QByteArray &upo); ///< that page alone
Printout upoPrintout(); ///< for one such page or many
