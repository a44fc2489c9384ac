#pragma once

#include <QDeadlineTimer>
#include <deque>
#include <functional>

/// Reckons ahead, while the user is idle, which unpaid purchases his open VAT-7 will correct: of large books that takes
/// longer than a click may. It ends soon after `end`, and answers whether there is more to do.
bool readDeclarationsAhead(QDeadlineTimer end);

/// What isn't known yet of large books when the VAT-7's of a year are opened, because the user wasn't idle since they
/// changed, or came here. Each step reads a part that a click can wait for.
std::deque<std::function<void()>> readingBeforeVat7(int year);
