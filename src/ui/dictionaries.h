#pragma once

#include <QString>

class QzDBLookupComboBox;

// Dictionaries of another module, by the name of their command: "actBanki".

/// Picks a row there, as `TLForm::Choose` does; answers `current` when the program has no such window.
int pickInDictionary(const QString &command, int key, int current);
void offerDictionary(QzDBLookupComboBox &combo, const QString &command); ///< where the program has it
