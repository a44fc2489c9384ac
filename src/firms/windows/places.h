#pragma once

#include "firms/windows/firmrows.h"

/// The places where a firm carries on its business.
class TfrmAdrMjPD : public ActiveRowsForm {
    Q_OBJECT

public:
    explicit TfrmAdrMjPD(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void followRow() override;
};
