#pragma once

#include "ui/tlform.h"

/// "Banki": their names and numbers, typed in the list or fetched from the online service.
class TBankF : public TLForm {
public:
    explicit TBankF(QWidget *parent = nullptr);

protected:
    void GridPopupMenuPopup() override;

private:
    QAction *m_update;
};
