#include "contractors/windows/forma.h"

#include "contractors/dtmplatnosc.h"
#include "ui/dbcontrols.h"
#include "ui/statuspanels.h"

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

    AddEntry("&Forma:", new QzDBEdit(Source, "Forma"));
    AddEntry("&Wydruk po zapłaceniu:", new QzDBEdit(Source, "FormaZaplacono"));
}
