#pragma once

#include "print/pin/pintable.h"

/// What comes on one sheet of paper, between its header and its footer.
struct PinSheet {
    std::vector<PinLine> lines;
    bool first = false, last = false; ///< of its page file
};

/// A page file of a printout as text: as many sheets as it needs. Throws when a table is wider than the paper or holds
/// another table.
std::vector<PinSheet> pinSheets(const QString &html, const PinSettings &settings);
