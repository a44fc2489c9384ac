#pragma once

#include <QString>

// What the program knows of itself and its computer.

QString machineId(); ///< names this computer for good; "" when it has no id
QString ComputerNameUpper();
QString programVersionAndDate(); ///< "3.08 10-05-2024 08:00:00", the date of the program's file

/// Negative, 0 or positive. Up to four numbers separated by "."; what is no digit doesn't count: 3.08 is 3.8.
int CompareVersions(const QString &a, const QString &b);

bool IsInternetConnected(); ///< whether this computer has a way out of its own network
void RequireInternet(); ///< throws without one
