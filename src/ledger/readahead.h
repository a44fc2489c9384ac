#pragma once

#include <QDeadlineTimer>

/// Reads on in what declarations and summaries will ask of the current firm's books, while the user is idle: large ones
/// keep what each month adds up to, and some months are missing after a change. It ends soon after `end`, and answers
/// whether there is more to do.
bool readBooksAhead(QDeadlineTimer end);
