#pragma once

#include "ui/windows/tlprform.h"

/// "OPISY": what cash items are usually for.
class TfrmKpOpis : public TLPRForm {
public:
    explicit TfrmKpOpis(QWidget *parent = nullptr);
};
