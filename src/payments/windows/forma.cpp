#include "payments/windows/forma.h"

#include "payments/dtmplatnosc.h"

TfrmForma::TfrmForma(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<TdtmPlatnosc>().tblForma, "Forma", "1409", "Forma");
    IniKind = 2;
    LGrid->setColumns({{"Forma", 200}, {"FormaZaplacono", 300, "Wydruk po zapłaceniu"}});

    addFields({{"&Forma", "Forma"}, {"&Wydruk po zapłaceniu", "FormaZaplacono"}});
}
