#pragma once

class QzTable;

/// The table's current row is being typed, or one that belongs to it: whoever moves, filters or reads the table anew
/// would store that as it stands.
bool isBeingTyped(const QzTable &table);
