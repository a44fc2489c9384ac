#pragma once

#include "import/faultlist.h"

class Database;

/// Folder DANE.n has the books of firm n. A firm whose number was lost or doubled has got another one since, in
/// `renumbered`, and would find no books or a stranger's: it gets the number of the folder that its row names, or one
/// without a folder. Works on FIRM as it came from its file, before its rows are carried over; `folders` are the
/// source's.
void placeOldFirms(Database &draft, const QStringList &folders, const QList<int> &renumbered, FaultList &faults);
