#pragma once

#include "ledger/proposals.h"

/// What `completeEntry` has to know of an entry of the current firm: its contractor and economic event, as their
/// dictionaries are now. Of a contractor being typed his usual event counts, which the entry takes over with him.
EntrySurroundings SurroundingsOf(const EntryFields &entry, TypedField typed, const Books &books, bool vatLedger,
                                 bool hasPositions);
