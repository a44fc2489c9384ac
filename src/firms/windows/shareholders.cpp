#include "firms/windows/shareholders.h"

#include "firms/dtmowners.h"
#include "ui/controls/icons.h"
#include "ui/controls/lookupcombo.h"
#include "ui/controls/navigator.h"
#include "ui/grid/detailsbox.h"
#include "ui/windows/statuspanels.h"
#include <QKeyEvent>
#include <QPushButton>

TfrmUdzialowcy::TfrmUdzialowcy(QWidget *parent)
    : FirmRowsForm("UDZIAŁOWCY", parent), m_shares(new DetailsBox("Udziały", dataModule<TdtmOwners>().tblUdzialy,
                                                                  {{"Od", 110}, {"Do", 110}, {"Udzial", 90}}))
{
    setObjectName("frmUdzialowcy");
    setWindowIcon(themeIcon("office-chart-pie"));
    HelpTopic = "308";
    Table = &dataModule<TdtmOwners>().tblUdzialowcy;
    IniSection = "Udzialowcy";
    DocumentWindowCode = "PRZY";
    DefaultSearchField = "Nazwisko Imię";
    StatusBar->hide();
    ListWidth = 460;
    ListHeight = 300;
    LGrid->setColumns({{"Nazwisko Imię", 380}});

    addFields({{"&Nazwisko", "Nazwisko Imię"}});
    addControl({}, m_shares);
    auto *owner = static_cast<QzDBLookupComboBox *>(entryFields().control("Nazwisko Imię"));
    owner->ListFields = {"Nazwisko", "Imię"};
    m_shares->grid->setMinimumSize(380, m_shares->grid->minimumHeight() * 3 / 2);
    m_shares->navigator->setHints({"Pierwszy udział", "", "Poprzedni udział", "Następny udział", "", "Ostatni udział",
                                   "Nowy udział", "Usuń udział", "", "Wprowadź zmiany", "Anuluj zmiany"});
}

void TfrmUdzialowcy::FormShow()
{
    FirmRowsForm::FormShow();
    dataModule<TdtmOwners>().tblOwner.refresh(); // whom other users entered
    Table->RefreshKeepPosition();
}

/// Behind the last column Enter leaves the grid: most shareholders have one period.
bool TfrmUdzialowcy::FormKeyDown(QKeyEvent &key)
{
    DataGrid &shares = *m_shares->grid;
    if (!isEnter(key) || isSingleModifier(key) || !EnterMovesFocus || gridAround(*focusWidget()) != &shares
        || !shares.dataset()->isEditing() || !shares.editableField(1).isEmpty())
        return FirmRowsForm::FormKeyDown(key);
    finishRow(shares);
    shares.setCurrentField("Od");
    OKBtn->setFocus();
    return true;
}
