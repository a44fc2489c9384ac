#pragma once

#include <QList>

class Database;

// General data from an archive are older than what happened since. `draft` is a database that holds them, before they
// take the place of the open one's.

/// Rates and parameters that the archive lacks stay: they are the law's and the banks', whenever somebody typed them.
/// Of parameters that he changed since, the user is asked by their names.
void keepLaterRates(Database &draft);

/// The books of these firms stay, so what they name in shared dictionaries does too, and so does what they share. Rows
/// that the archive has under the same keys get others.
void keepWhatBooksName(Database &draft, const QList<int> &firms);
