#include "cash/windows/kpopis.h"

#include "cash/dtmkasa.h"

TfrmKpOpis::TfrmKpOpis(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmKpOpis");
    setWindowTitle("OPISY");
    HelpTopic = "2004";
    Table = &dataModule<TdtmKasa>().tblOpis;
    IniSection = "KPOPis";
    IniKind = 2;
    DefaultSearchField = "Opis";
    LGrid->setColumns({{"Opis", 420}});
    addFields({{"O&pis", "Opis"}});
}
