#pragma once

#include "import/converterparameters.h"

class QWidget;

/// The converter's wizard, from its start page to the end of the conversion; answers whether that was carried out. It
/// needs what `DataConversion::run` needs. Parameters that it can't begin with are told to the user and end it with
/// `AbortError`.
bool RunKonwerter(const ConverterParameters &parameters, QWidget *owner = nullptr);
