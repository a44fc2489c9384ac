#include "payments/windows/forma.h"

#include "payments/dtmplatnosc.h"
#include "ui/windows/statuspanels.h"

TfrmForma::TfrmForma(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmForma");
    setWindowTitle("FORMY PŁATNOŚCI");
    HelpTopic = "1409";
    Table = &dataModule<TdtmPlatnosc>().tblForma;
    IniSection = "Forma";
    IniKind = 2;
    NeedsFirm = false;
    DefaultSearchField = "Forma";
    StatusBar->hide();
    LGrid->setColumns({{"Forma", 200}, {"FormaZaplacono", 300, "Wydruk po zapłaceniu"}});

    AddFields({{"&Forma", "Forma"}, {"&Wydruk po zapłaceniu", "FormaZaplacono"}});
}
