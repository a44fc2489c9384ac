#include "firms/windows/currencies.h"

#include "data/currencies.h"
#include "ui/windows/statuspanels.h"

TfrmWaluty::TfrmWaluty(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmWaluty");
    setWindowTitle("WALUTY");
    HelpTopic = "306";
    Table = &dataModule<TdtmWaluty>().tblWaluty;
    IniSection = "Waluty";
    IniKind = 2;
    NeedsFirm = false;
    StatusBar->hide();
    LGrid->setColumns({{"NAZWA_NUM", 160}});
    AddFields({{"&Waluta:", "NAZWA_NUM"}});
}
