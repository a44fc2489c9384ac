#pragma once

#include "engine/database.h"

/// The database that the program works on. Throws when none is open.
Database &database();
bool isDatabaseOpen();

/// Opens the database folder and keeps it; a failure leaves none open. Data modules are made after it and go before it.
void openDatabase(const QString &root);
void closeDatabase();
