#pragma once

#include "ui/windows/tlprform.h"

/// The firms in which an owner has a share, to look at: shares are entered with the firm.
class TfrmPrzychody : public TLPRForm {
public:
    explicit TfrmPrzychody(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void tableMessage(QzTable &table, TableMessage message) override;
    bool OnKeyDown(QKeyEvent &key) override;
};
