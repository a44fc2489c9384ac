#pragma once

#include "contractors/payments.h"

/// Internal documents of exchange differences and interest notes keep what they have, whatever becomes of the payments
/// that they were made of. Tells which of them aren't true any more after the payments of a document changed.
void tellWhatIsBooked(const Payments &before, const Payments &now);
