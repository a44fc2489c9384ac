#include "payments/windows/forma.h"

#include "payments/dtmplatnosc.h"

TfrmForma::TfrmForma(QWidget *parent) : TLPRForm(parent)
{
    BeDictionary(dataModule<TdtmPlatnosc>().tblForma, "Forma", "1409", "Forma");
    IniKind = 2;
    LGrid->setColumns({{"Forma", 200}, {"FormaZaplacono", 300, "Wydruk po zapłaceniu"}});

    AddFields({{"&Forma", "Forma"}, {"&Wydruk po zapłaceniu", "FormaZaplacono"}});
}
