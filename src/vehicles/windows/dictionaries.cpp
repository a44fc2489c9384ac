#include "vehicles/windows/dictionaries.h"

#include "ui/windows/offerrows.h"
#include "ui/windows/statuspanels.h"
#include "vehicles/records.h"

TfrmTrasy::TfrmTrasy(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmTrasy");
    setWindowTitle("TRASY");
    HelpTopic = "903";
    Table = &dataModule<VehicleRecords>().tblTrasy;
    IniSection = "TrasySam";
    DefaultSearchField = "Skrot";
    StatusBar->hide();
    LGrid->setColumns({{"Skrot", 200}, {"Trasa", 320}, {"Dlugosc", 80}});
    AddFields({{"&Skrót", "Skrot", "Skrót nazwy"}, {"&Nazwa", "Trasa", "", 4}, {"&Długość", "Dlugosc"}});
}

TfrmCele::TfrmCele(QWidget *parent) : TLForm(parent)
{
    setObjectName("frmCele");
    setWindowTitle("CELE");
    HelpTopic = "904";
    Table = &dataModule<VehicleRecords>().tblCele;
    IniSection = "CeleSam";
    DefaultSearchField = "Cel";
    StatusBar->hide();
    LGrid->setColumns({{"Cel", 380}});
}

TfrmRodzZak::TfrmRodzZak(QWidget *parent) : TLForm(parent)
{
    setObjectName("frmRodzZak");
    setWindowTitle("RODZAJE ZAKUPÓW");
    HelpTopic = "905";
    Table = &dataModule<VehicleRecords>().tblRodzZak;
    IniSection = "RodzajeSam";
    DefaultSearchField = "Rodzaj";
    StatusBar->hide();
    LGrid->setColumns({{"Rodzaj", 380}});
}

TfrmUzytkownikSamochodu::TfrmUzytkownikSamochodu(QWidget *parent) : TLPRForm(parent)
{
    setObjectName("frmUzytkownikSamochodu");
    setWindowTitle("UŻYTKOWNICY POJAZDÓW");
    HelpTopic = "901";
    Table = &dataModule<VehicleRecords>().tblUzytSam;
    IniSection = "Uzytkownicy";
    DefaultSearchField = "Uzytkownik";
    StatusBar->hide();
    LGrid->setColumns({{"Uzytkownik", 200}, {"Adres", 300}});
    AddFields({{"&Imię i nazwisko", "Uzytkownik"}, {"&Adres", "Adres", "", 4}});
}

void offerVehicleUsers(QWidget &combo)
{
    offerRows<TfrmUzytkownikSamochodu>(combo);
}
