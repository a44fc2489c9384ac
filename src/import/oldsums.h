#pragma once

#include "import/faultlist.h"

class Database;

/// Names the documents whose own amounts aren't those of their positions, VAT rows, payments and cash items: an amount
/// that was damaged on the disk can be told by nothing else. Before the ledger is completed, which makes them agree.
void tellWrongSums(Database &books, const QString &folder, FaultList &faults);
