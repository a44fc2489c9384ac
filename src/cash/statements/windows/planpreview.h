#pragma once

#include "cash/invoicing/transferimport.h"
#include "cash/statements/statementimport.h"

class QWidget;

// Before anything is written: what will become of each payment, or each report, of a file, and whether to read it.
bool askToRead(const StatementPlan &plan, QWidget *parent);
bool askToRead(const QList<PlannedReport> &plan, const QString &question, QWidget *parent);
