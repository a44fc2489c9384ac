#pragma once

#include <QString>

/// The key of a currency by its code. One that the installation doesn't use yet is added; -1 for a code that doesn't
/// exist.
int currencyOfCode(const QString &code);
