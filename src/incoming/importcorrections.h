#pragma once

#include <QList>

/// Among the entries of an import, corrections of purchases name the entries that they correct, also those of earlier
/// imports.
void linkImportedCorrections(const QList<int> &entries);
