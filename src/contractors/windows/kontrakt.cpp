#include "contractors/windows/kontrakt.h"

#include "contractors/kdm.h"
#include "ui/windows/statuspanels.h"

TfrmKontrakt::TfrmKontrakt(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmKontrakt");
    setWindowTitle("KONTRAKTY");
    HelpTopic = "kontrakty";
    Table = &dataModule<TKDM>().tblKontrakt;
    IniSection = "Kontrakt";
    DefaultIndexName = "Kontrakt";
    DefaultSearchField = "Kontrakt";
    StatusBar->hide();
    LGrid->setColumns({{"Kontrakt", 420}});
    AddFields({{"&Kontrakt", "Kontrakt"}});
}
