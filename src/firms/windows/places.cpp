#include "firms/windows/places.h"

#include "data/dm.h"
#include "ui/statuspanels.h"
#include <QCheckBox>
#include <QKeyEvent>

TfrmAdrMjPD::TfrmAdrMjPD(QWidget *parent)
    : TLPRForm(parent), m_active(new QCheckBox("&Aktywny")), m_inactive(new QCheckBox("&Nieaktywny"))
{
    setObjectName("frmAdrMjPD");
    Table = &DM().tblADRMPD;
    IniSection = "AMPD";
    NeedsFirm = false;
    DefaultSearchField = "Miejscowość";
    LGrid->setColumns({{"Miejscowość", 130},
                       {"Ulica", 150},
                       {"Nr domu_7", 70},
                       {"Nr lokalu_7", 70},
                       {"Kod pocztowy", 90},
                       {"Poczta", 120},
                       {"Aktywny", 70},
                       {"Domyslny", 80}});

    AddFields({{"&Kraj:", "Kraj"},
               {"&Miejscowość:", "Miejscowość"},
               {"Gmina:", "Gmina"},
               {"Powiat:", "Powiat"},
               {"Województwo:", "Województwo"},
               {"&Ulica:", "Ulica"},
               {"Nr domu:", "Nr domu_7"},
               {"lokalu:", "Nr lokalu_7"},
               {"Kod pocztowy:", "Kod pocztowy"},
               {"Poczta:", "Poczta"},
               {"Telefon:", "Telefon"},
               {"Fax:", "Fax"},
               {"Data:", "Wazny_od", "Adres ważny od tej daty"},
               {"Adres nietypowy:", "Adres_nietypowy",
                "Określenie opisowe adresu nietypowego (np. w przypadku sklepu w przejściu podziemnym)"},
               {"A&ktywny", "Aktywny"},
               {"&Domyślny", "Domyslny"}});

    m_active->setToolTip("Aktywne adresy (ShiftF4)");
    AddProperty("Filtr:", m_active);
    AddProperty("", m_inactive);
    for (QCheckBox *box : {m_active, m_inactive})
        connect(box, &QCheckBox::clicked, this, [this] {
            if (!m_active->isChecked() && !m_inactive->isChecked())
                m_active->setChecked(true), m_inactive->setChecked(true);
        });
}

void TfrmAdrMjPD::FormShow()
{
    DM().tblKraj.EnsureOpen();
    TLPRForm::FormShow();
    setWindowTitle("ADRESY MIEJSC PROWADZENIA DZIAŁALNOŚCI - " + DM().FirmT["Nazwa"].asString());
}

void TfrmAdrMjPD::ReadFormStatus()
{
    TLPRForm::ReadFormStatus();
    m_active->setChecked(true);
    m_inactive->setChecked(true);
}

void TfrmAdrMjPD::AfterCallStatus()
{
    Table->PropertiesFilter = m_active->isChecked() == m_inactive->isChecked() ? QString()
        : m_active->isChecked()                                                ? "[Aktywny]=True"
                                                                               : "[Aktywny]=False";
}

void TfrmAdrMjPD::SetStatusBar()
{
    TLPRForm::SetStatusBar();
    StatusBar->setText(5,
                       m_active->isChecked() == m_inactive->isChecked() ? QString()
                           : m_active->isChecked()                      ? " AKTYWNY"
                                                                        : " NIEAKTYWNY");
}

bool TfrmAdrMjPD::LGridKeyDown(QKeyEvent &key)
{
    if (key.key() != Qt::Key_F4 || !isOnly(key, Qt::ShiftModifier))
        return TLPRForm::LGridKeyDown(key);
    m_active->setChecked(true);
    m_inactive->setChecked(!m_inactive->isChecked());
    ApplyFilters();
    SetStatusBar();
    return true;
}

void TfrmAdrMjPD::tableMessage(QzTable &table, TableMessage message)
{
    if (message == TableMessage::BeforePost)
        keepPostedVisible();
    TLPRForm::tableMessage(table, message);
    if (message == TableMessage::AfterPost && m_returnTo > 0) {
        ApplyFilters();
        SetStatusBar();
        Table->Locate("@I", {std::exchange(m_returnTo, 0)});
    }
}

/// A stored address stays in sight.
void TfrmAdrMjPD::keepPostedVisible()
{
    QCheckBox *shown = (*Table)["Aktywny"].asBoolean() ? m_active : m_inactive;
    m_returnTo = shown->isChecked() ? 0 : (*Table)["@I"].asInteger();
    shown->setChecked(true);
}

void TfrmAdrMjPD::FollowRow()
{
    Fields().control("Domyslny")->setEnabled(Table->recordCount() == 0 || (*Table)["Aktywny"].asBoolean());
}
