#include "pit/windows/przychody.h"

#include "pit/dtmpit.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/navigator.h"
#include "ui/grid/detailsbox.h"
#include <QKeyEvent>

TfrmPrzychody::TfrmPrzychody(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmPrzychody");
    Table = &dataModule<TdtmPIT>().tblPrzychody;
    IniSection = "Przychody";
    HelpTopic = "308";
    CanDeleteHighlighted = false;
    LGrid->setColumns({{"Firma", 260}, {"Ksiegowosc", 200}, {"RodzajPodatnika", 120}, {"NIP", 110}});
    addControl("Firma", shownField(Source, "Firma"));
    auto *shares =
        new DetailsBox("Udziały", dataModule<TdtmPIT>().tblUdzialy, {{"Od", 110}, {"Do", 110}, {"Udzial", 90}});
    shares->navigator->hide();
    shares->grid->setMinimumWidth(350);
    addControl({}, shares);
}

void TfrmPrzychody::FormShow()
{
    BaseCaption = "PRZYCHODY - " + DM().OwnerT["NazwiskoImie"].asString();
    setWindowTitle(BaseCaption);
    dataModule<TdtmPIT>().tblUdzialy.EnsureOpen();
    TLPRForm::FormShow();
}

[[noreturn]] static void refuse()
{
    throw Error("Pozycji w oknie PRZYCHODY nie można modyfikować. Powiązanie firmy z właścicielami można określić w "
                "oknie FIRMY klikając w przycisk UDZIAŁOWCY.");
}

void TfrmPrzychody::tableMessage(QzTable &table, TableMessage message)
{
    if (message == TableMessage::BeforeInsert || message == TableMessage::BeforeEdit
        || message == TableMessage::BeforeDelete)
        refuse();
    TLPRForm::tableMessage(table, message);
}

/// A table that is only read doesn't ask its window.
bool TfrmPrzychody::OnKeyDown(QKeyEvent &key)
{
    static const QList<int> changes{Qt::Key_Insert, Qt::Key_F7, Qt::Key_F6, Qt::Key_F8, Qt::Key_Delete};
    if (changes.contains(key.key()) && !isSingleModifier(key))
        refuse();
    return TLPRForm::OnKeyDown(key);
}
