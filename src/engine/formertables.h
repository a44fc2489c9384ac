#pragma once

#include <QString>
#include <map>

class Database;

// Earlier versions wrote some numbers and highlights later than they showed them, and noted in tables of their own what
// was still to be written. These tables are no longer there: what an older folder notes comes into its rows when it is
// opened, or taken from an archive.

/// CREATE for each of these tables, by its name.
const std::map<QString, QString> &formerTables();

/// Writes what is noted into the rows that it is about, and takes the notes away. A folder without them stays as it is.
void settleFormerTables(Database &database, const QString &schema);
