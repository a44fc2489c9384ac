#include "firms/windows/banks.h"

#include "data/banks.h"
#include "firms/windows/librarybutton.h"
#include "ui/exporttextdialog.h"
#include "ui/statuspanels.h"

TBankF::TBankF(QWidget *parent)
    : TLForm(parent), m_update(addLibraryButton(*this, "Pobierz aktualną listę banków z internetu", UpdateBankLibrary))
{
    dataModule<TdtmBanks>(); // its rules
    setObjectName("BankF");
    setWindowTitle("BANKI");
    HelpTopic = "402";
    Table = &DM().BankT;
    IniSection = "Bank";
    NeedsFirm = false;
    DefaultSearchField = "Nazwa";
    StatusBar->hide();
    LGrid->setColumns({{"Nazwa", 380}, {"Nr banku", 130}});
}

void TBankF::GridPopupMenuPopup()
{
    TLForm::GridPopupMenuPopup();
    addLibraryEntry(*this, *m_update);
    addMultiCashExport(*this, TExportTxtF::Banks);
}
