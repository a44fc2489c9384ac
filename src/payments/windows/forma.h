#pragma once

#include "ui/windows/tlprform.h"

/// "Formy płatności": cash, transfer, card …, with the words that documents use for each when it is paid.
class TfrmForma : public TLPRForm {
public:
    explicit TfrmForma(QWidget *parent = nullptr);
};
