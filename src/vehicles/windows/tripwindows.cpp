// The windows of trips and of invoices.

#include "core/session.h"
#include "transfers/windows/textlibrary.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/windows/offerrows.h"
#include "vehicles/pages.h"
#include "vehicles/windows/dictionaries.h"
#include "vehicles/windows/recordwindow.h"

void TfrmPF::offerRemarks(int category)
{
    addDotsButton(*entryFields().control("Uwagi"), "Wybór z biblioteki tekstów",
                  [=, this] { ChooseTextFromLibrary(*Table, "Uwagi", {.category = category, .title = "Uwagi"}); });
}

TfrmPrzejazdy::TfrmPrzejazdy(QWidget *parent) : TfrmPF(dataModule<VehicleRecords>().tblPrzej, "PRZEJAZDY", parent)
{
    setObjectName("frmPrzejazdy");
    setWindowIcon(themeIcon("routeplanning"));
    HelpTopic = "906";
    IniSection = "PrzejazdySam";
    DocumentWindowCode = "POP";
    DateField = "Data";
    ListWidth = 980;
    LGrid->setColumns({{"NrLp", 40},
                       {"Data", 90},
                       {"Trasa", 220},
                       {"Cel wyjazdu", 150},
                       {"StanPrzed", 80, "Stan przed"},
                       {"StanPo", 80, "Stan po"},
                       {"Dlugosc", 70},
                       {"Stawka", 60},
                       {"Wartosc", 80},
                       {"Uzytkownik", 120, "Użytkownik"}});

    addFields({{"&Data", "Data"},
               {"&Trasa", "Trasa", "", 3},
               {"&Cel wyjazdu", "Cel wyjazdu"},
               {"Stan licznika &przed", "StanPrzed"},
               {"po", "StanPo"},
               {"D&ługość", "Dlugosc"},
               {"Sta&wka", "Stawka"},
               {"Wa&rtość", "Wartosc"},
               {"Użytkown&ik", "Uzytkownik"},
               {"&Uwagi", "Uwagi", "", 3}});
    setControlReadOnly(*entryFields().control("Wartosc"), true);
    offerRows<TfrmCele>(*entryFields().control("Cel wyjazdu"));
    offerVehicleUsers(*entryFields().control("Uzytkownik"));
    addDotsButton(*entryFields().control("Trasa"), "Wybór z biblioteki tras", [this] { chooseRoute(); });
    offerRemarks(29);
}

void TfrmPrzejazdy::followRow()
{
    TfrmPF::followRow();
    const QzTable &vehicles = m_records.tblSam;
    if (!vehicles.active())
        return;
    for (const char *reading : {"StanPrzed", "StanPo"})
        showWithLabel(*entryFields().control(reading), vehicles["Vat100Procent"].asBoolean());
    for (const char *cost : {"Stawka", "Wartosc"})
        showWithLabel(*entryFields().control(cost), vehicles["Prywatny"].asBoolean());
}

void TfrmPrzejazdy::chooseRoute()
{
    const int chosen = pickIn<TfrmTrasy>(0, 0);
    const QVariantList route = m_records.tblTrasy.Lookup("@I", {chosen}, "Trasa;Dlugosc");
    if (chosen == 0 || route.isEmpty())
        return;
    if (!Table->isEditing())
        EditWithRetry(*Table);
    (*Table)["Trasa"].setValue(route[0]);
    if (!route[1].isNull())
        (*Table)["Dlugosc"].setValue(route[1]);
}

/// Neither readings nor rates add up to anything.
QString TfrmPrzejazdy::shownSum(const Field &field, Currency sum) const
{
    const bool isSum = !QStringList{"Stawka", "StanPrzed", "StanPo", "NrLp"}.contains(field.name());
    return isSum ? TfrmPF::shownSum(field, sum) : QString();
}

void TfrmPrzejazdy::PrintMenuPopup()
{
    TfrmPF::PrintMenuPopup();
    addEntry(*PrintMenu, "Ewidencja przejazdów", [this] {
        const QDate begin = WorkingPeriodBegin(), end = WorkingPeriodEnd();
        if (begin.isNull() || end.isNull() || begin.year() != end.year())
            throw Error("Wybierz najpierw odpowiedni okres.");
        ShowPrintout(tripRecord(m_records));
    });
}

TfrmFaktSam::TfrmFaktSam(QWidget *parent) : TfrmPF(dataModule<VehicleRecords>().tblFaktSam, "FAKTURY", parent)
{
    setObjectName("frmFaktSam");
    setWindowIcon(themeIcon("view-calendar-list"));
    HelpTopic = "907";
    IniSection = "RachunkiSam";
    DocumentWindowCode = "POF";
    DateField = "Data";
    LGrid->setColumns({{"Data", 90}, {"Dowod", 140}, {"Rodzaj zakupu", 170}, {"Kwota", 90}, {"Uwagi", 200}});
    addFields({{"&Data", "Data"},
               {"&Nr dowodu", "Dowod"},
               {"Rod&zaj", "Rodzaj zakupu"},
               {"&Kwota", "Kwota"},
               {"&Uwagi", "Uwagi", "", 3}});
    offerRows<TfrmRodzZak>(*entryFields().control("Rodzaj zakupu"));
    offerRemarks(30);
}

void TfrmFaktSam::PrintMenuPopup()
{
    TfrmPF::PrintMenuPopup();
    addEntry(*PrintMenu, "Zestawienie faktur", [this] { ShowPrintout(invoiceRecord(m_records)); });
}
