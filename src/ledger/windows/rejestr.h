#pragma once

#include "ui/windows/tlprform.h"

/// "Oddziały": branches of the firm that keep VAT registers of their own.
class TfrmRejestr : public TLPRForm {
public:
    explicit TfrmRejestr(QWidget *parent = nullptr);
};
