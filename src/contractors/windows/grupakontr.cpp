#include "contractors/windows/grupakontr.h"

#include "contractors/kdm.h"
#include "ui/windows/statuspanels.h"

TfrmGrupaKontr::TfrmGrupaKontr(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmGrupaKontr");
    setWindowTitle("GRUPY KONTRAHENTÓW");
    HelpTopic = "grupy";
    Table = &dataModule<TKDM>().GrKontrT;
    IniSection = "GrupaKontr";
    DefaultSearchField = "Nazwa";
    StatusBar->hide();
    LGrid->setColumns({{"Nazwa", 320}});
    AddFields({{"&Nazwa", "Nazwa"}});
}
