#pragma once

#include <QString>

class ServerConnection;

// Whole copies of a folder's tables, as a file of SQLite's: for archives, and for moving to a server and back.

/// As they are at one moment; others go on working. The file must not be there yet.
void copyFromServer(ServerConnection &line, const QString &schema, const QString &file);
/// In the place of the rows that are there, all or nothing. Keys given in the meantime are not given again.
void copyToServer(ServerConnection &line, const QString &schema, const QString &file);
