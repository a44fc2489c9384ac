#include "firms/windows/shareholders.h"

#include "core/program.h"
#include "core/session.h"
#include "firms/dtmowners.h"
#include "firms/windows/entryparts.h"
#include "ui/icons.h"
#include "ui/lookupcombo.h"
#include "ui/navigator.h"
#include "ui/statuspanels.h"
#include <QAction>
#include <QKeyEvent>
#include <QPushButton>

TfrmUdzialowcy::TfrmUdzialowcy(QWidget *parent)
    : TLPRForm(parent), m_shares(new DetailsBox("Udziały", dataModule<TdtmOwners>().tblUdzialy,
                                                {{"Od", 110}, {"Do", 110}, {"Udzial", 90}}))
{
    setObjectName("frmUdzialowcy");
    setWindowIcon(themeIcon("office-chart-pie"));
    HelpTopic = "308";
    Table = &dataModule<TdtmOwners>().tblUdzialowcy;
    IniSection = "Udzialowcy";
    DocumentWindowCode = "PRZY";
    NeedsFirm = false;
    DefaultSearchField = "Nazwisko Imię";
    StatusBar->hide();
    ListWidth = 460;
    ListHeight = 300;
    LGrid->setColumns({{"Nazwisko Imię", 380}});

    AddFields({{"&Nazwisko:", "Nazwisko Imię"}});
    AddEntry({}, m_shares);
    auto *owner = static_cast<QzDBLookupComboBox *>(Fields().control("Nazwisko Imię"));
    owner->ListFields = {"Nazwisko", "Imię"};
    m_shares->grid->setMinimumSize(380, m_shares->grid->minimumHeight() * 3 / 2);
    m_shares->keyDown = [this, owner](QKeyEvent &key) { return GridKeyAction(*m_shares->grid, key, owner, OKBtn); };
    m_shares->navigator->SetHints({"Pierwszy udział", "", "Poprzedni udział", "Następny udział", "", "Ostatni udział",
                                   "Nowy udział", "Usuń udział", "", "Wprowadź zmiany", "Anuluj zmiany"});

    m_firm.setDataset(&DM().FirmT);
    m_firm.listen([this](DataEvent, Field *) { UpdateCaption(); });
}

void TfrmUdzialowcy::Toggle(QWidget &card, QAction &button)
{
    m_card = &card;
    m_button = &button;
    button.setChecked(true); // the click let it up
    if (isVisible() && session().activeWindow == objectName()) {
        close();
        return;
    }
    CheckMayHaveShareholders();
    if (card.isModal()) // it is choosing a firm, and nothing can stand beside it
        ShowModalView();
    else
        ShowWindow();
}

void TfrmUdzialowcy::FormShow()
{
    TLPRForm::FormShow();
    dataModule<TdtmOwners>().tblOwner.refresh(); // whom other users entered
    Table->RefreshKeepPosition();
    if (m_button) {
        m_button->setCheckable(true);
        m_button->setChecked(true);
    }
}

/// The rights are those to the firm, and the card may stand on another one now.
void TfrmUdzialowcy::FormActivate()
{
    if (program().applyTableRights)
        program().applyTableRights(*Table);
    TLPRForm::FormActivate();
}

void TfrmUdzialowcy::FormClose()
{
    TLPRForm::FormClose();
    if (m_button)
        m_button->setCheckable(false);
}

void TfrmUdzialowcy::FollowRow()
{
    UpdateCaption();
    UpdateNavigatorButtons(); // the card's moves bring and take rows
}

void TfrmUdzialowcy::UpdateCaption()
{
    if (Table->Window != this)
        return;
    BaseCaption = "UDZIAŁOWCY - " + DM().FirmT["Nazwa"].asString();
    setWindowTitle(BaseCaption + (Table->HighlightedOnly() ? " - TYLKO PODŚWIETLONE" : ""));
}

bool TfrmUdzialowcy::FormKeyDown(QKeyEvent &key)
{
    if (key.key() == Qt::Key_G && key.modifiers().testFlag(Qt::ControlModifier) && m_card) {
        m_card->raise();
        m_card->activateWindow();
        return true;
    }
    return (isEnter(key) && !isSingleModifier(key) && enterInShares()) || TLPRForm::FormKeyDown(key);
}

/// Behind the last column Enter leaves the grid: most shareholders have one period.
bool TfrmUdzialowcy::enterInShares()
{
    DataGrid &shares = *m_shares->grid;
    if (!EnterMovesFocus || gridAround(*focusWidget()) != &shares || !shares.dataset()->isEditing()
        || !shares.editableField(1).isEmpty())
        return false;
    PostWithFieldCheck(*shares.dataset());
    shares.setCurrentField("Od");
    OKBtn->setFocus();
    return true;
}
