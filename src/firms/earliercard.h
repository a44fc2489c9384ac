#pragma once

#include "base/row.h"

class QzTable;

// What an owner's card says of his contributions and of his tax scale has no dates, and yet it changes: the reduced
// bases of a new business end after two years. So the card remembers what it said until then ("@CardBefore"), and a
// month that is opened again has the contributions that it was declared with.

/// The owner's row as it was on that day.
Row cardOn(const Row &owner, QDate day);

/// Before the card is stored: when earlier months were reckoned by it, asks whether what changed holds from the month
/// of work on, or was wrong all along. Throws `AbortError` when the user goes back to the card.
void keepEarlierCard(QzTable &owner);
