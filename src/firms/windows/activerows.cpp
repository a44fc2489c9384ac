#include "firms/windows/activerows.h"

#include "ui/statuspanels.h"
#include <QCheckBox>
#include <QKeyEvent>

static const QString onlyActive = "[Aktywny]=True";
static const QString onlyInactive = "[Aktywny]=False";

ActiveRowsForm::ActiveRowsForm(const QString &activeHint, QWidget *parent)
    : TLPRForm(parent), m_active(new QCheckBox("&Aktywny")), m_inactive(new QCheckBox("&Nieaktywny"))
{
    m_active->setToolTip(activeHint);
    AddProperty("Filtr:", m_active);
    AddProperty("", m_inactive);
    for (QCheckBox *box : {m_active, m_inactive})
        connect(box, &QCheckBox::clicked, this, [this] {
            if (!m_active->isChecked() && !m_inactive->isChecked())
                m_active->setChecked(true), m_inactive->setChecked(true);
        });
}

void ActiveRowsForm::ReadFormStatus()
{
    TLPRForm::ReadFormStatus();
    m_active->setChecked(true);
    m_inactive->setChecked(true);
}

void ActiveRowsForm::AfterCallStatus()
{
    Table->PropertiesFilter = m_active->isChecked() == m_inactive->isChecked() ? QString()
        : m_active->isChecked()                                                ? onlyActive
                                                                               : onlyInactive;
}

void ActiveRowsForm::CancelCallStatus()
{
    m_active->setChecked(Table->PropertiesFilter != onlyInactive);
    m_inactive->setChecked(Table->PropertiesFilter != onlyActive);
}

void ActiveRowsForm::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    const QString &filter = Table->PropertiesFilter;
    StatusBar->setText(5, filter == onlyActive ? " AKTYWNY" : filter == onlyInactive ? " NIEAKTYWNY" : "");
}

bool ActiveRowsForm::LGridKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_F4 || !isOnly(key, Qt::ShiftModifier))
        return TLPRForm::LGridKeyDown(key);
    m_active->setChecked(true);
    m_inactive->setChecked(!m_inactive->isChecked());
    ApplyFilters();
    return true;
}

void ActiveRowsForm::tableMessage(QzTable &table, TableMessage message)
{
    if (message == TableMessage::BeforePost)
        keepPostedVisible();
    TLPRForm::tableMessage(table, message);
    if (message == TableMessage::AfterPost && m_returnTo > 0) {
        ApplyFilters();
        Table->Locate("@I", {std::exchange(m_returnTo, 0)});
    }
}

void ActiveRowsForm::keepPostedVisible()
{
    QCheckBox *shown = (*Table)["Aktywny"].asBoolean() ? m_active : m_inactive;
    if (!shown->isChecked()) // else as it is: the post before may have failed
        m_returnTo = (*Table)["@I"].asInteger();
    shown->setChecked(true);
}
