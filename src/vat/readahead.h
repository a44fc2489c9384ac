#pragma once

#include <QDeadlineTimer>
#include <deque>
#include <functional>

/// Reckons ahead, while the user is idle, which unpaid purchases his open VAT-7 will correct: of large books that takes
/// longer than a click may. It ends soon after `end`, and answers whether there is more to do.
bool readDeclarationsAhead(QDeadlineTimer end);

/// What is to be done for the VAT-7's of a year in large books before they can open within a click, because the user
/// wasn't idle since the books changed, or because there are corrections to store. A click can wait for each step.
std::deque<std::function<void()>> readingBeforeVat7(int year);
