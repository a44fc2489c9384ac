#pragma once

#include <QString>

class QWidget;

/// Shows the help page at the paragraph of a topic, "302", or at its beginning.
void showHelp(const QString &topic = {});

QWidget *helpWindow(); ///< with that page; the program has one at a time

bool hasPrintableManual();
/// Opens the manual for printing, BIN/<program>.pdf; throws when there is none.
void openPrintableManual();
