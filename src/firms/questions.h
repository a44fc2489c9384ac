#pragma once

#include "base/errors.h"
#include "core/messages.h"

/// Asks before something that can't be undone, "Nie" by default. Any other answer than `expected` ends the operation.
inline void confirm(const QString &question, Answer expected = Answer::Yes)
{
    if (ConfirmMsg(question, Buttons::YesNo, Answer::No) != expected)
        throw AbortError();
}
