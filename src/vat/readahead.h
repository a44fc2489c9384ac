#pragma once

#include <QDeadlineTimer>

/// Reckons ahead, while the user is idle, which unpaid purchases his open VAT-7 will correct: of large books that takes
/// longer than a click may. It ends soon after `end`, and answers whether there is more to do.
bool readDeclarationsAhead(QDeadlineTimer end);
