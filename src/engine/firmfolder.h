#pragma once

#include <QStringList>

class Database;

/// Every DANE.<n> of a database, open or not, the smallest number first.
QStringList firmFoldersIn(const QString &root);

/// Makes the file of a firm that was never current, with its tables.
void prepareFirmFolder(Database &database, const QString &folder);

/// Lets a firm's file go, so that its folder can be moved or removed. Throws TableBusy, with the name of who works
/// there, while the firm is current or tables of it are open, here or in another program.
void releaseFirmFolder(Database &database, const QString &folder);
