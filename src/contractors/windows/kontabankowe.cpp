#include "contractors/windows/kontabankowe.h"

#include "contractors/kdm.h"
#include "ui/statuspanels.h"

TfrmKontaBankowe::TfrmKontaBankowe(QWidget *parent) : TLForm(parent)
{
    setObjectName("frmKontaBankowe");
    setWindowTitle("KONTA BANKOWE KONTRAHENTA");
    Table = &dataModule<TKDM>().KontaBankoweT;
    IniSection = "KontaBankoweIniSection";
    DefaultSearchField = "BankKonto";
    StatusBar->hide();
    ListWidth = 700;
    LGrid->setColumns(
        {{"BankKonto", 250}, {"BankNazwa", 160}, {"BankSwift", 100}, {"BankPrefix", 50}, {"Domyslny", 70}});
}

void TfrmKontaBankowe::FormShow()
{
    TLForm::FormShow();
    setWindowTitle("KONTA BANKOWE KONTRAHENTA: " + dataModule<TKDM>().KontrT["Skrot"].asString());
}
