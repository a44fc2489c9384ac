#pragma once

#include "import/faultlist.h"
#include <QHash>

class Database;

// The users of an old installation, whose rows may have been lost or damaged.

/// ADMIN has number 1, which gives every right: so nobody else may have it. Works on USERS as it came from its file,
/// before its rows are carried over, and answers whose numbers changed: who wrote a row follows with `renumberUsers`.
QHash<int, int> completeOldUsers(Database &draft, FaultList &faults);
void renumberUsers(Database &draft, const QString &folder, const QHash<int, int> &numbers);

/// Users who wrote rows in these folders and are gone get their own rows again, without a group: nobody can log on by
/// them, and no new user takes over their documents.
void restoreOldUsers(Database &draft, const QStringList &folders, FaultList &faults);
