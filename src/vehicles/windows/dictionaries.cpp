/*
 * Sets up four list windows over the dictionary tables that `VehicleRecords` holds. In each,
 * `beDictionary` ties the window to its table, and the settings section and grid columns follow.
 * Routes and users have more than one field, so their windows also get entry fields.
 */
#include "vehicles/windows/dictionaries.h"

#include "ui/windows/offerrows.h"
#include "vehicles/records.h"

TfrmTrasy::TfrmTrasy(QWidget *parent) : TLPRForm(parent)
{
    // The table is the module's own, not a second one, so this window and the code of
    // `VehicleRecords` work on the same rows and handlers.
    beDictionary(dataModule<VehicleRecords>().tblTrasy, "Trasy", "903", "Skrot");
    IniSection = "TrasySam";
    LGrid->setColumns({{"Skrot", 200}, {"Trasa", 320}, {"Dlugosc", 80}});
    addFields({{"&Skrót", "Skrot", "Skrót nazwy"}, {"&Nazwa", "Trasa", "", 4}, {"&Długość", "Dlugosc"}});
}

TfrmCele::TfrmCele(QWidget *parent) : TLForm(parent)
{
    beDictionary(dataModule<VehicleRecords>().tblCele, "Cele", "904", "Cel");
    IniSection = "CeleSam";
    LGrid->setColumns({{"Cel", 380}});
}

TfrmRodzZak::TfrmRodzZak(QWidget *parent) : TLForm(parent)
{
    beDictionary(dataModule<VehicleRecords>().tblRodzZak, "RodzZak", "905", "Rodzaj");
    IniSection = "RodzajeSam";
    LGrid->setColumns({{"Rodzaj", 380}});
}

TfrmUzytkownikSamochodu::TfrmUzytkownikSamochodu(QWidget *parent) : TLPRForm(parent)
{
    beDictionary(dataModule<VehicleRecords>().tblUzytSam, "UzytkownikSamochodu", "901", "Uzytkownik");
    IniSection = "Uzytkownicy";
    setWindowTitle("UŻYTKOWNICY POJAZDÓW");
    LGrid->setColumns({{"Uzytkownik", 200}, {"Adres", 300}});
    addFields({{"&Imię i nazwisko", "Uzytkownik"}, {"&Adres", "Adres", "", 4}});
}

void offerVehicleUsers(QWidget &combo)
{
    // The window's class is named only here, so callers need nothing but the combo.
    offerRows<TfrmUzytkownikSamochodu>(combo);
}
