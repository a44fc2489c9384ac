#pragma once

#include "ui/windows/tlprform.h"

/// "Banki": their names and numbers, typed in the list or fetched from the online service.
class TBankF : public TLForm {
public:
    explicit TBankF(QWidget *parent = nullptr);

protected:
    void GridPopupMenuPopup() override;

private:
    QAction *m_update;
};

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

// Make a lookup combo the choice of one: a short list by name, and the window behind it.
void offerBanks(QWidget &lookup);
void offerTaxOffices(QWidget &lookup);
