#include "vehicles/windows/samochody.h"

#include "ui/controls/entryparts.h"
#include "vehicles/windows/dictionaries.h"
#include "vehicles/windows/kosztyprzeb.h"

TfrmSamochody::TfrmSamochody(QWidget *parent) : MasterForm(parent)
{
    setObjectName("frmSamochody");
    HelpTopic = "901";
    Table = &dataModule<VehicleRecords>().tblSam;
    IniSection = "Samochody";
    DocumentWindowCode = "POJ";
    ListWidth = 780;
    LGrid->setColumns({{"Nr rej", 90}, {"Marka", 140}, {"Skrot nazwy", 170}, {"Data Od", 90}, {"Data Do", 90}});

    const auto costsNotSettled = [this] {
        return (*Table)["Prywatny"].asBoolean() ? ""
                                                : "Ewidencja faktur i kosztów dostępna jest tylko dla pojazdów, dla "
                                                  "których prowadzone są rozliczenia kosztów.";
    };
    addRecords<TfrmPrzejazdy>({"Przejazdy", "Ewidencja przejazdów", "routeplanning", Qt::Key_P});
    addRecords<TfrmFaktSam>(
        {"Faktury", "Faktury związane z użytkowaniem pojazdu", "view-calendar-list", Qt::Key_F, costsNotSettled});
    addRecords<TfrmKosztyPrzeb>(
        {"Koszty", "Zestawienie kosztów", "view-financial-category", Qt::Key_K, costsNotSettled});

    addFields({{"Nr r&ej.", "Nr rej", "Numer rejestracyjny"}, {"&Marka", "Marka"}});
    addControl("Po&jemność",
               beside(entryFields().make({"", "Pojemnosc"}),
                      entryFields().make({"", "PojemnoscTxt", "Dokładna pojemność w cm3"})));
    addFields({{"&Skrót nazwy", "Skrot nazwy"}, {"&Właściciel", "Wlasciciel"}, {"&Użytkownik", "UzytBibl"}});
    addControl({}, entryFields().block({{"Od", "Data Od"}, {"&Do", "Data Do"}}, 2, "Okres użytkowania"));
    addControl(
        {},
        entryFields().block({{"&Koszty", "Prywatny",
                              "Zaznacz, jeśli ewidencja ma służyć do obliczenia kosztów przejazdów pojazdem "
                              "prywatnym do celów służbowych."},
                             {"&Vat", "Vat100Procent",
                              "Zaznacz, jeśli ewidencja ma służyć do udowodnienia prawa do odliczania 100% VAT."}},
                            2, "Rozliczenia"));
    offerVehicleUsers(*entryFields().control("UzytBibl"));
}
