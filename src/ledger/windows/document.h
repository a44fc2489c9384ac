#pragma once

#include "ui/windows/tlprform.h"

/// "Definicje dokumentów": how the documents that the firm issues to itself are called, numbered and printed.
class TfrmDocument : public TLPRForm {
public:
    explicit TfrmDocument(QWidget *parent = nullptr);
};
