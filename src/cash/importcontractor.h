#pragma once

#include <QString>

// The contractor of the firm's payments whose real one nobody knew when a bank statement was read. "Konfiguracja" and
// the import itself choose him.

int importContractor(); ///< "@I"; 0 when none is chosen, or he is gone
void SetImportContractor(int contractor); ///< 0 chooses none; so does one who doesn't exist
int newImportContractor(); ///< makes "Nieznany (import płatności)", and chooses him

/// The digits of an item's "KontoBankowe"; "" where the statement had a name in place of an account.
QString accountDigits(const QString &otherSide);
