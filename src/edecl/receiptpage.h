#pragma once

#include "print/printout.h"

/// Adds the official receipt of an e-declaration to the printout, as a document with one page. Answers its file; throws
/// and adds nothing when it is none.
QString PrintUpoHtml(Printout &printout, const QString &title, const QByteArray &upo);
void ShowUpo(const QByteArray &upo); ///< that page alone
Printout upoPrintout(); ///< for one such page or many
