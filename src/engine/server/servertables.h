#pragma once

#include "engine/catalogue.h"
#include "engine/store.h"
#include <QSet>

class ServerConnection;

// How the catalogue's tables stand on a server: a schema for each folder, beside one for what they share.

/// "firm_3" for DANE.3 and "bin" for BIN, whatever stands before the last "/"; "firm_3_usuwana" for DANE.3.usuwana,
/// which no longer is a firm's. Throws for any other name.
QString serverSchemaOf(const QString &folder);

Folder kindOfServerSchema(const QString &schema);
/// CREATE for all tables and indexes that such a folder has, in SQLite's words.
QStringList folderTables(const QString &schema, Folder folder);

/// Makes the order of texts, functions and lists that all folders need, in an empty database.
void makeServerFoundation(ServerConnection &line);
bool hasServerFoundation(ServerConnection &line);
void renewServerFoundation(ServerConnection &line); ///< where an older version made it

/// The order of texts may change with an update of the server's system; what was sorted before is sorted anew then. For
/// administrators.
void renewOrder(ServerConnection &line);
/// Makes a new folder's tables, all at once.
void makeServerTables(ServerConnection &line, const QString &schema);
/// After the installation's were made or changed: what new firms get, and what an office's users may do.
void settleInstallation(ServerConnection &line);
/// After a firm's tables were changed: what an office's users may do with them.
void guardServerFirm(ServerConnection &line, const QString &schema);
// Also told to who has such a firm's tables open (ServerFolder::isReplaced).
void renameServerFirm(ServerConnection &line, const QString &schema, const QString &to);
void removeServerFirm(ServerConnection &line, const QString &schema);
TablesVersion serverFolderVersion(ServerConnection &line, const QString &schema);
/// As the server keeps it: one number, which is higher when the size is, so that earlier programs understand it, too.
int numberOf(TablesVersion version);
TablesVersion versionOf(int number);
void checkServerVersion(TablesVersion version); ///< throws when a newer program has changed them
[[noreturn]] void failAsOlder(); ///< an administrator has to bring them up to date first
/// A number that no other folder ever had, also of the same name; 0 for none.
int serverFolderNumber(ServerConnection &line, const QString &schema);
/// How an older version made firms: asked before the installation is settled anew.
struct OlderFirms {
    TablesVersion version{};
    QSet<QString> sameIndexes; ///< those that ours makes in the same words, on tables with the same columns
};
OlderFirms olderFirms(ServerConnection &line);
/// CREATE for the tables of an older version as they are there, under `ours`. Their indexes go, but for those to keep:
/// in an office with many firms it would take minutes to make all anew.
QStringList olderTables(ServerConnection &line, const QString &schema, const QString &ours,
                        const QSet<QString> &indexesToKeep);
