#pragma once

#include "ui/windows/tlprform.h"

/// "PISMA DO KONTRAHENTÓW": the letters that the firm sent. What was paid of an interest note is typed here, and each
/// letter can be printed again as it was.
class TfrmPisma : public TLPRForm {
public:
    explicit TfrmPisma(QWidget *parent = nullptr);

protected:
    void UpdateNavigatorButtons() override;
    void PrintMenuPopup() override;
};
