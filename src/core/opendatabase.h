#pragma once

#include "engine/database.h"

/// The database that the program works on. Throws when none is open.
Database &database();
bool isDatabaseOpen();

/// Opens the database folder and keeps it; a failure leaves none open. Data modules are made after it and go before it.
void openDatabase(const QString &root);
void closeDatabase(); ///< ends the data modules too

/// Makes <database>/DANE.<n> the current firm's folder. The firm's tables must be closed before.
void openFirm(const QString &folder);

/// Whether a table lies in the installation's folder for this firm. Firms may share their dictionaries: contractors,
/// their addresses and groups ("KontrGlobal" in FIRM), events ("ZdarzGlobal") and contracts ("KontraktGlobal").
bool liesInInstallation(const QString &table, int firm);
/// The folder where the current firm finds the table.
QString folderOf(const QString &table);
QString sqlNameOf(const QString &table); ///< there, for SQL: firm."KSIEGA"

int firmOfFolder(const QString &folder); ///< 5 for "…/DANE.5"; 0 for another folder
QStringList firmFolders(); ///< of every firm that has data, the smallest number first
