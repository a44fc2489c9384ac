#pragma once

#include <QChar>

class QWidget;

/// Gives each button of the window that has no access key a letter of its caption that no other control has. Alt+O
/// confirms every dialog: who shares that letter with "OK" gets another one. Buttons whose letters are all taken go
/// without.
void giveAccessKeys(QWidget &window);

/// What Alt and the letter do in the window, for a list that has the keyboard above it. False when nobody has it.
bool useAccessKey(const QWidget &window, QChar letter);
