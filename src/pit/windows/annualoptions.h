#pragma once

#include "tax/declaration.h"

class QWidget;

/// Asks before an annual return is printed or sent: whether it is a correction, and what the owner states of his
/// advances; before sending also why it is corrected and how he proves who he is. All of it is kept. False: he gave up.
bool askAnnualOptions(Declaration &declaration, bool onPaper, QWidget *parent);
