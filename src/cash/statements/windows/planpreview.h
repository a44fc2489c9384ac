#pragma once

#include "cash/statements/statementimport.h"
#include "cash/statements/transferimport.h"

class QWidget;

// Before anything is written: what will become of each payment, or each report, of a file, and whether to read it.
bool askToRead(const StatementPlan &plan, QWidget *parent);
bool askToRead(const QList<PlannedReport> &plan, const QString &question, QWidget *parent);
