#pragma once

#include "import/conversion.h"

class QWidget;

/// Asks by dialogs over that window.
ConversionUser conversionUser(QWidget *window);
