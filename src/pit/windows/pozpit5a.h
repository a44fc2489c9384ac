#pragma once

#include "ui/windows/tlprform.h"

/// What the attachment PIT-5/A and the lists of firms on PIT-5 say, where it isn't what the books say: the items of the
/// row on which `TdtmPIT::tblPit5` stands. Only in diagnostics mode.
class TfrmPozPit5A : public TLPRForm {
public:
    explicit TfrmPozPit5A(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    QString shownSum(const Field &field, Currency sum) const override;
};
