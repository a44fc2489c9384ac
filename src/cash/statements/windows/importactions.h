#pragma once

#include <QString>

class QWidget;

// What the windows of cash and bank offer of the imports.

/// "Import z programu …"; "" where the firm's documents come from a program that hands over no reports.
QString reportsImportCaption();

/// "Import płatności z systemu …" for that report, by its account.
QString paymentsImportCaption(int report);
bool takesStatements(int report); ///< a cash desk only those of one program
/// Reads payments into the report. Throws where its account names no system.
void importPayments(int report, QWidget *parent);

/// Whether the contractor of the current item wasn't known when it was read; then the user can tell who it was.
bool isItemUnidentified();
void identifyItem(QWidget *parent);
