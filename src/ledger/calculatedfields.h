#pragma once

class QzTable;

/// Fills the columns that entries show beside what they store, on the row on which a view of KSIEGA stands.
void ShowCalculated(QzTable &entry);
