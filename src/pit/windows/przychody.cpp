#include "pit/windows/przychody.h"

#include "pit/dtmpit.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/navigator.h"
#include "ui/grid/detailsbox.h"

TfrmPrzychody::TfrmPrzychody(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmPrzychody");
    Table = &dataModule<TdtmPIT>().tblPrzychody;
    IniSection = "Przychody";
    HelpTopic = "308";
    CanDeleteHighlighted = false;
    LGrid->setColumns({{"Firma", 260}, {"Ksiegowosc", 200}, {"RodzajPodatnika", 120}, {"NIP", 110}});
    AddEntry("Firma:", shownField(Source, "Firma"));
    auto *shares =
        new DetailsBox("Udziały", dataModule<TdtmPIT>().tblUdzialy, {{"Od", 110}, {"Do", 110}, {"Udzial", 90}});
    shares->navigator->hide();
    shares->grid->setMinimumWidth(350);
    AddEntry({}, shares);
}

void TfrmPrzychody::FormShow()
{
    BaseCaption = "PRZYCHODY - " + DM().OwnerT["NazwiskoImie"].asString();
    setWindowTitle(BaseCaption);
    dataModule<TdtmPIT>().tblUdzialy.EnsureOpen();
    TLPRForm::FormShow();
}

void TfrmPrzychody::tableMessage(QzTable &table, TableMessage message)
{
    if (message == TableMessage::BeforeInsert || message == TableMessage::BeforeEdit
        || message == TableMessage::BeforeDelete)
        throw Error(
            "Pozycji w oknie PRZYCHODY nie można modyfikować. Powiązanie firmy z właścicielami można określić w "
            "oknie FIRMY klikając w przycisk UDZIAŁOWCY.");
    TLPRForm::tableMessage(table, message);
}
