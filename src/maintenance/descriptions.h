#pragma once

#include <QStringList>

/// Gives the entries of a firm's ledger the descriptions, remarks and notes that the same entries have in a copy of the
/// database, as far as they have lost theirs. `copy` is the folder of that database. Entries of which both tell
/// something else stay as they are, and the answer says so. All or nothing.
QStringList restoreDescriptions(int firm, const QString &copy);
