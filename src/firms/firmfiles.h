#pragma once

#include <QString>

QString folderOfFirm(int firm); ///< <database>/DANE.<n>

/// Makes the folder of a firm, which must not exist, with its tables. They and all other files are those of the model
/// firm in DANE.0 where the database has one, else the tables are empty.
void makeFirmFiles(int firm);
/// Only the model's files, into a folder that may lie elsewhere.
void copyModelFirm(const QString &folder);
/// The smallest number from `first` on that no firm has, and that no account, share or income of a lost one names.
int freeFirmNumber(int first = 1);
