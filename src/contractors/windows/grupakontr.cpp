#include "contractors/windows/grupakontr.h"

#include "contractors/kdm.h"

TfrmGrupaKontr::TfrmGrupaKontr(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TKDM>().GrKontrT, "GrupaKontr", "grupy", "Nazwa");
    LGrid->setColumns({{"Nazwa", 320}});
    addFields({{"&Nazwa", "Nazwa"}});
}
