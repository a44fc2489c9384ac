#pragma once

#include "ui/windows/tlprform.h"

/// "Sterowniki drukarek - tryb znakowy": the codes of dot-matrix printers.
class TfrmPinDrivers : public TLPRForm {
public:
    explicit TfrmPinDrivers(QWidget *parent = nullptr);
};
