#include "contractors/windows/grupakontr.h"

#include "contractors/kdm.h"

TfrmGrupaKontr::TfrmGrupaKontr(QWidget *parent) : TLPRForm(parent)
{
    BeDictionary(dataModule<TKDM>().GrKontrT, "GrupaKontr", "grupy", "Nazwa");
    LGrid->setColumns({{"Nazwa", 320}});
    AddFields({{"&Nazwa", "Nazwa"}});
}
