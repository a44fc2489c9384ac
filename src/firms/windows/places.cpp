#include "firms/windows/places.h"

#include "data/dm.h"
#include "firms/windows/localities.h"
#include <QGroupBox>

TfrmAdrMjPD::TfrmAdrMjPD(QWidget *parent)
    : ActiveRowsForm("ADRESY MIEJSC PROWADZENIA DZIAŁALNOŚCI", "Aktywne adresy (ShiftF4)", parent)
{
    setObjectName("frmAdrMjPD");
    Table = &DM().tblADRMPD;
    HelpTopic = "305";
    IniSection = "AMPD";
    DefaultSearchField = "Miejscowość";
    LGrid->setColumns({{"@I", 40},
                       {"Kraj", 90},
                       {"Województwo", 120},
                       {"Powiat", 110},
                       {"Gmina", 110},
                       {"Ulica", 150},
                       {"Nr domu_7", 70},
                       {"Nr lokalu_7", 70},
                       {"Miejscowość", 130},
                       {"Kod pocztowy", 90},
                       {"Poczta", 120},
                       {"Telefon", 100},
                       {"Fax", 100},
                       {"Aktywny", 70},
                       {"Domyslny", 80}});

    addFields({{"&Kraj", "Kraj"},
               {"&Miejscowość", "Miejscowość"},
               {"Gmina", "Gmina"},
               {"Powiat", "Powiat"},
               {"Województwo", "Województwo"},
               {"&Ulica", "Ulica"},
               {"Nr domu", "Nr domu_7"},
               {"lokalu", "Nr lokalu_7"},
               {"Kod pocztowy", "Kod pocztowy"},
               {"Poczta", "Poczta"},
               {"Telefon", "Telefon"},
               {"Fax", "Fax"},
               {"Data", "Wazny_od", "Adres ważny od tej daty"},
               {"Adres nietypowy", "Adres_nietypowy",
                "Określenie opisowe adresu nietypowego (np. w przypadku sklepu w przejściu podziemnym)"},
               {"A&ktywny", "Aktywny"},
               {"&Domyślny", "Domyslny"}});
    addLocalityChooser(*PGroupBox, *Table);
}

void TfrmAdrMjPD::FormShow()
{
    DM().tblKraj.EnsureOpen();
    ActiveRowsForm::FormShow();
}

void TfrmAdrMjPD::followRow()
{
    entryFields().control("Domyslny")->setEnabled(Table->recordCount() == 0 || (*Table)["Aktywny"].asBoolean());
}
