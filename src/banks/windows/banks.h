#pragma once

#include "banks/libraryupdate.h"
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

/// The toolbar button that brings the window's dictionary up to date from the online service.
QAction *addLibraryButton(TLForm &window, const QString &text, void (*update)(const LibrarySource &));
void addLibraryEntry(TLForm &window, QAction &button); ///< the same at the top of the grid's menu

// Make a lookup combo the choice of one: a short list by name, and the window behind it.
void offerBanks(QWidget &lookup);
void offerTaxOffices(QWidget &lookup);
