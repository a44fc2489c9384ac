#pragma once

#include "engine/dataset.h"

/// A field as a text file holds it: as shown, but amounts without thousands separators and memos on one line. A text
/// that a spreadsheet would take for a formula begins with a blank.
QString exportedText(const Field &field);

// The lists that the banking program MultiCash imports, a line for each row.
QString multiCashBank(const Dataset &bank);
QString multiCashContractor(const Dataset &contractor);
