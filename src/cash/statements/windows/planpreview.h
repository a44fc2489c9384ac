#pragma once

#include "cash/statements/statementimport.h"

class QWidget;

/// Shows what will become of each payment of a file, and asks whether to read it.
bool askToRead(const StatementPlan &plan, QWidget *parent);
