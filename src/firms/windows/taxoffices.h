#pragma once

#include "ui/tlprform.h"

/// "Urzędy skarbowe": their names, codes, telephones and accounts, typed or fetched from the online service.
class TUrzSkarbF : public TLPRForm {
public:
    explicit TUrzSkarbF(QWidget *parent = nullptr);

protected:
    void FormShow() override;
    void BeforeInsert() override;
    void GridPopupMenuPopup() override;

private:
    QWidget *makeAddressPage();
    QWidget *makePhonesPage();
    QWidget *makeAccountsPage();

    QAction *m_update;
    QTabWidget *m_pages;
};
