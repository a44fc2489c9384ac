#pragma once

#include "core/messages.h"

/// Where the user's choice "don't show again" is kept: for everybody on this computer, or for him alone.
enum class CondScope { Computer = 0, User = 1 };

/// A numbered message that the user can switch off. Then the answer that he gave at that time is returned at once.
/// Users' files know the numbers, so none is used again for another message: a new one takes the next free one below
/// 500 (14 to 34 are taken; `git grep -e ShowCondWarning -e ShowAmountsWarning` shows all).
Answer ShowCondWarning(int number, const QString &text, CondKind kind = CondKind::Warning,
                       CondScope scope = CondScope::User);
/// A warning of amounts or periods: the user can switch off what it tells now, and it comes again as soon as it has
/// something else to tell. `about` is what makes a difference and doesn't stand in the text.
void ShowAmountsWarning(int number, const QString &text, const QString &about);
bool CondWarningEnabled(int number, CondScope scope = CondScope::User);
/// Shows it again from now on. Work that may raise one message many times calls this at its start.
void ReenableCondWarning(int number, CondScope scope = CondScope::User);
void ReenableAllCondWarnings(); ///< the user's and this computer's
