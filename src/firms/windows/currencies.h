#pragma once

#include "ui/windows/tlprform.h"

/// "Waluty": where the currency of a bank account is picked, and a new one is added.
class TfrmWaluty : public TLPRForm {
public:
    explicit TfrmWaluty(QWidget *parent = nullptr);
};
