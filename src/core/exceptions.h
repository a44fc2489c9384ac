#pragma once

#include "base/errors.h"
#include <functional>

/// What the user is told of an error, and what follows.
struct Translation {
    enum Outcome {
        Ignored, ///< neither shown nor logged
        Shown, ///< the operation in progress has ended; the program goes on
        Abandoned, ///< shown, and callers further out are ended silently too
        Fatal ///< shown, then the program closes
    };
    Outcome outcome = Shown;
    QString text; ///< Polish; "" shows no box
};

/// Turns the engine's and the system's messages into texts for the user; what a rule says passes as it stands.
/// `tableTitle` gives the name under which users know the table of that path; "" when there is none.
Translation translateError(const Error &error, const std::function<QString(const QString &path)> &tableTitle = {});

/// What happened, in the same words, for the inside of a longer message.
QString reasonOf(const Error &error);

/// The data themselves refuse what was tried, now and at the next start. Another user, a full disk or a broken line may
/// be out of the way then.
bool wouldFailAgain(const Error &error);

/// What can't be brought up to date on a server doesn't keep its users out: the next start tries it again. Anybody may
/// have filled the row that refuses, or holds it.
bool opensAllTheSame(const Error &error);

/// The program's one answer to errors that nobody caught: translates, writes the session log and shows the text. Ends
/// with `AbortError` when the callers must not go on, and asks the program to close after a fatal error. Silent aborts
/// pass without a trace.
void HandleException(const std::exception &exception);
/// For the event loop: the same for the exception being handled; throws nothing.
void handleCurrentException() noexcept;
/// Runs what must not stop the caller: errors are shown, the silent abort is nothing.
void showErrors(const std::function<void()> &action);
