#pragma once

#include <QString>

class ServerConnection;

// Whole copies of a folder's tables, as a file of SQLite's: for archives, and for moving to a server and back.

/// In a transaction that sees one moment; others go on working. The file must not be there yet.
void copyFromServer(ServerConnection &line, const QString &schema, const QString &file);
/// In the place of the rows that are there, all or nothing. Keys given in the meantime are not given again.
void copyToServer(ServerConnection &line, const QString &schema, const QString &file);
/// The same as a part of the transaction that runs.
void fillServerTables(ServerConnection &line, const QString &schema, const QString &file);
