#pragma once

#include "ui/windows/tlform.h"

/// The bank accounts of the contractor on which the contractors' table stands; also to pick one of them.
class TfrmKontaBankowe : public TLForm {
public:
    explicit TfrmKontaBankowe(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    bool LGridKeyDown(QKeyEvent &key) override;

private:
    void pickBank();
};
