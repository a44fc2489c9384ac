#pragma once

#include <QString>

struct CommandLine;

// Where the user works: in which database, as whom and on which firm. The main window and whoever else shows these
// listen to the session.

/// The folder of this start: the command line's, the one used last at this computer, or a new database in ~/Lidvar when
/// there was none yet.
QString FindDatabaseFolder(const CommandLine &line);
void SaveDatabaseFolder(); ///< for the next start

/// Opens the database, logs on and makes the user's last firm current. A failure leaves no database open.
void OpenWorkplace(const QString &folder, const CommandLine &line);
/// Logs off and closes the database. Windows must be closed before.
void CloseWorkplace();

/// Makes the data modules and opens their tables, telling of each. Damaged ones are reported; false then.
bool OpenAllTables();

/// Another firm with every window and table following. False when a window with unfinished work refused.
bool ChangeFirm(int firm);
/// Another user; administrators change without his password.
bool ChangeUser(const QString &name);
