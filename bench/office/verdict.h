#pragma once

#include "journal.h"

/// What the books of the current firm lack of what the stations were told, and where they disagree with themselves: a
/// line for each fault.
QStringList faultsOfBooks(const std::vector<StationsStory> &stories);
