/*
 * Keeps windows with rows of the current firm in step with that firm and with the card that opened
 * them. A listener on the firm's table calls followFirm, which renews the caption, the rights and
 * the navigator; showing and closing the window report to the card through m_hold. ActiveRowsForm
 * adds two boxes, turned by AfterCallStatus into a filter that SetStatusBar reads back.
 */
#include "firms/windows/firmrows.h"

#include "core/program.h"
#include "core/session.h"
#include "data/dm.h"
#include "ui/windows/statuspanels.h"
#include "ui/windows/windowroom.h"
#include <QCheckBox>
#include <QKeyEvent>

FirmRowsForm::FirmRowsForm(const QString &title, QWidget *parent)
    : TLPRForm(parent), m_title(title), m_firm(&DM().FirmT)
{
    NeedsFirm = false;
    m_firm.listen([this](DataEvent event, Field *) {
        // followFirm reads the firm's name and works on the rows, so both tables must be open. A
        // hidden window is skipped, as FormShow brings it up to date anyway.
        if (isVisible() && event != DataEvent::UpdateRecord && DM().FirmT.active() && Table->active())
            followFirm();
    });
}

void FirmRowsForm::toggle(QWidget &card, const std::function<void(bool)> &hold)
{
    m_card = &card;
    // Kept before the window is shown or closed, because FormShow and FormClose call it to set the
    // button.
    m_hold = hold;
    hold(isVisible()); // the click let it up
    if (isVisible() && session().activeWindow == objectName())
        close();
    else if (card.isModal()) // it is choosing a firm, and nothing beside it would take a key
        ShowModalView();
    else
        ShowWindow();
}

void FirmRowsForm::FormShow()
{
    // Must come before followFirm, which reads the name from this table.
    DM().FirmT.EnsureOpen();
    TLPRForm::FormShow();
    followFirm();
    // m_card turns null when the card is destroyed, and then m_hold, which works on the card's
    // button, is not called.
    if (m_card)
        m_hold(true);
}

void FirmRowsForm::FormClose()
{
    TLPRForm::FormClose();
    if (m_card)
        m_hold(false);
}

bool FirmRowsForm::FormKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_G || !key.modifiers().testFlag(Qt::ControlModifier) || !m_card)
        return TLPRForm::FormKeyDown(key);
    showOnTop(*m_card);
    return true;
}

void FirmRowsForm::followFirm()
{
    BaseCaption = m_title + " - " + DM().FirmT["Nazwa"].asString();
    setWindowTitle(BaseCaption + (Table->HighlightedOnly() ? " - TYLKO PODŚWIETLONE" : ""));
    if (program().applyTableRights) // they are those on the firm's row
        program().applyTableRights(*Table);
    UpdateNavigatorButtons();
}

// --- Active and inactive rows

static const QString onlyActive = "[Aktywny]=True";
// SetStatusBar compares the filter with these same two strings, so AfterCallStatus must assign
// them unchanged.
static const QString onlyInactive = "[Aktywny]=False";

ActiveRowsForm::ActiveRowsForm(const QString &title, const QString &activeHint, QWidget *parent)
    : FirmRowsForm(title, parent), m_active(new QCheckBox("&Aktywny")), m_inactive(new QCheckBox("&Nieaktywny"))
{
    m_active->setToolTip(activeHint);
    addProperty("Filtr:", m_active);
    addProperty("", m_inactive);
    for (QCheckBox *box : {m_active, m_inactive})
        connect(box, &QCheckBox::clicked, this, [this] {
            if (!m_active->isChecked() && !m_inactive->isChecked())
                m_active->setChecked(true), m_inactive->setChecked(true);
        });
}

void ActiveRowsForm::ReadFormStatus()
{
    FirmRowsForm::ReadFormStatus();
    m_active->setChecked(true);
    m_inactive->setChecked(true);
}

void ActiveRowsForm::AfterCallStatus()
{
    // Equal boxes mean no filter. With only "Aktywny" ticked the filter is onlyActive, with only
    // the other one onlyInactive.
    Table->PropertiesFilter = m_active->isChecked() == m_inactive->isChecked() ? QString()
        : m_active->isChecked()                                                ? onlyActive
                                                                               : onlyInactive;
}

void ActiveRowsForm::SetStatusBar()
{
    FirmRowsForm::SetStatusBar();
    const QString &filter = Table->PropertiesFilter;
    StatusBar->setText(5, filter == onlyActive ? " AKTYWNY" : filter == onlyInactive ? " NIEAKTYWNY" : "");
}

bool ActiveRowsForm::LGridKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_F4 || !isOnly(key, Qt::ShiftModifier))
        return FirmRowsForm::LGridKeyDown(key);
    // From all rows the first press leaves the active ones and the next brings all back. From
    // inactive rows only, the first press also leads to the active ones.
    m_active->setChecked(true);
    m_inactive->setChecked(!m_inactive->isChecked());
    ApplyFilters();
    return true;
}

bool ActiveRowsForm::KeepPostedEntryVisible()
{
    // If only active rows are shown and the row was saved as inactive, the inactive box gets
    // ticked and the result is true. The filter itself is not applied here.
    QCheckBox *shown = (*Table)["Aktywny"].asBoolean() ? m_active : m_inactive;
    const bool hidden = !shown->isChecked();
    shown->setChecked(true);
    return hidden;
}
