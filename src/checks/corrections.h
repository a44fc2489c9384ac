#pragma once

class CurrentEntry;
class Field;
class Row;

/// Throws when assets, equipment or corrections name an entry that is to be deleted. `entry` is its row of KSIEGA.
void checkUnlinked(const Row &entry);
/// Throws unless the entry can correct the one that was typed.
void checkCorrectedEntry(const CurrentEntry &entry, const Field &corrected);
