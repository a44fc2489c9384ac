#include "ledger/windows/rejestr.h"

#include "ledger/dtmksiega.h"

TfrmRejestr::TfrmRejestr(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmRejestr");
    HelpTopic = "604";
    Table = &dataModule<TdtmKsiega>().tblRejestr;
    IniSection = "Rejestry";
    DefaultSearchField = "Rejestr";
    LGrid->setColumns({{"Rejestr", 260}});
    addFields({{"O&ddział", "Rejestr"}});
}
