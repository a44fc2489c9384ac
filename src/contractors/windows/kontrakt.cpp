#include "contractors/windows/kontrakt.h"

#include "contractors/kdm.h"

TfrmKontrakt::TfrmKontrakt(QWidget *parent) : TLPRForm(parent)
{
    BeDictionary(dataModule<TKDM>().tblKontrakt, "Kontrakt", "kontrakty", "Kontrakt");
    DefaultIndexName = "Kontrakt";
    LGrid->setColumns({{"Kontrakt", 420}});
    AddFields({{"&Kontrakt", "Kontrakt"}});
}
