#pragma once

class QzTable;

/// Fills the columns that entries show beside what they store, on the row on which a view of KSIEGA stands.
void showCalculated(QzTable &entry);
/// Says the same in SQL, so that long books can be searched by it.
void tellCalculated(QzTable &entry);
