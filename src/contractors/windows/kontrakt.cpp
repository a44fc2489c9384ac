#include "contractors/windows/kontrakt.h"

#include "contractors/kdm.h"

TfrmKontrakt::TfrmKontrakt(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TKDM>().tblKontrakt, "Kontrakt", "kontrakty", "Kontrakt");
    DefaultIndexName = "Kontrakt";
    LGrid->setColumns({{"Kontrakt", 420}});
    addFields({{"&Kontrakt", "Kontrakt"}});
}
