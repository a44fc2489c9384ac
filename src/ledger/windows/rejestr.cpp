#include "ledger/windows/rejestr.h"

#include "ledger/dtmksiega.h"
#include "ui/controls/icons.h"

TfrmRejestr::TfrmRejestr(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmRejestr");
    setWindowTitle("ODDZIAŁY");
    setWindowIcon(themeIcon("view-financial-list"));
    HelpTopic = "604";
    Table = &dataModule<TdtmKsiega>().tblRejestr;
    IniSection = "Rejestry";
    DefaultSearchField = "Rejestr";
    LGrid->setColumns({{"Rejestr", 260}});
    AddFields({{"O&ddział:", "Rejestr"}});
}
