#pragma once

class QWidget;

/// Gives each button of the window that has no access key a letter of its caption that no other control has: "OK" its
/// O, so that Alt+O confirms every dialog. Buttons whose letters are all taken go without.
void giveAccessKeys(QWidget &window);
